import { useRef, useState } from 'react'
import { isTerminalWechatLoginStatus, type WechatLogin } from '@/api/connectors/im-connectors'
import { useClient } from '@/client/ClientProvider'
import { errorText } from '@/foundation/async/error-text'
import { usePolling } from '@/foundation/async/use-polling'
import { isMissing } from '@/orbels/cloud-orbel-error-text'

/** Between two questions; the server holds each until there is news. */
const POLL_GAP_MS = 1000
const WECHAT_RETRY_MS = 3000

/** One attempt to bind a WeChat account; `onBound` hears when it has succeeded. */
export function useWechatLogin(orbelId: string, onBound: () => void) {
  const { imConnectors } = useClient()
  const [login, setLogin] = useState<WechatLogin | null>(null)
  const [pollError, setPollError] = useState<string | null>(null)
  const [hasFailed, setHasFailed] = useState(false)
  const attempts = useRef(0)

  /** An answer to an attempt that was cancelled meanwhile changes nothing. */
  const take = (next: WechatLogin) => {
    const isBound = next.status === 'confirmed'
    setLogin((before) => (before?.id === next.id ? (isBound ? null : next) : before))
    if (!isBound) return
    setPollError(null)
    onBound()
  }

  // Digits may have been taken although no answer came.
  const isWaiting =
    login !== null &&
    !isTerminalWechatLoginStatus(login.status) &&
    (login.status !== 'need_verify' || hasFailed)
  usePolling(
    async (signal) => {
      if (!login) return
      try {
        const next = await imConnectors.pollWechat(orbelId, login.id)
        if (signal.aborted) return
        setHasFailed(false)
        take(next)
      } catch (error) {
        if (signal.aborted) return
        // The server has begun anew: nobody can scan this code any more.
        const isUnknown = isMissing(error)
        if (isUnknown) setLogin({ ...login, status: 'expired' })
        setHasFailed(true)
        setPollError(isUnknown ? null : errorText(error))
      }
    },
    isWaiting ? (hasFailed ? WECHAT_RETRY_MS : POLL_GAP_MS) : null,
  )

  return {
    login,
    pollError,
    async start(): Promise<void> {
      const attempt = ++attempts.current
      const begun = await imConnectors.startWechat(orbelId)
      if (attempt !== attempts.current) return
      setPollError(null)
      setHasFailed(false)
      setLogin(begun)
    },
    async submitDigits(digits: string): Promise<void> {
      if (!login) return
      try {
        take(await imConnectors.submitWechatCode(orbelId, login.id, digits))
      } catch (error) {
        setHasFailed(true)
        throw error
      }
    },
    cancel() {
      attempts.current++
      setPollError(null)
      setLogin(null)
    },
  }
}
