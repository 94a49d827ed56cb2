import { useCallback, useEffect, useState } from 'react'
import { isShareUnderReviewError } from '@/api/shares/shares'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'

interface ShareForkOptions {
  /** A link has arrived while the app runs. */
  onArrived: () => void
  onForked: (sessionId: string) => void
}

/** A shared conversation that a link asks to continue. It waits here until somebody is signed in. */
export function useShareFork({ onArrived, onForked }: ShareForkOptions) {
  const client = useClient()
  const { t } = useI18n()
  const latest = useLatest({ onArrived, onForked })
  const [token, setToken] = useState(() => client.peekShareForkDeepLink()?.token ?? null)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  useEffect(
    () =>
      client.onShareForkDeepLink((request) => {
        setToken(request.token)
        setError(null)
        latest.current.onArrived()
      }),
    [client, latest],
  )

  const dismiss = useCallback(() => {
    setToken(null)
    setError(null)
    client.clearShareForkDeepLink()
  }, [client])

  async function fork(target: 'local' | 'cloud'): Promise<void> {
    if (!token) return
    setBusy(true)
    setError(null)
    try {
      const { id } = await client.forkShare(token, target)
      latest.current.onForked(id)
      // Another link may have come meanwhile; it is next.
      if (client.peekShareForkDeepLink()?.token === token) dismiss()
    } catch (reason) {
      setError(
        isShareUnderReviewError(reason)
          ? t('share.fork.under_review')
          : t('share.fork.error', { message: failureText(t, reason) }),
      )
    } finally {
      setBusy(false)
    }
  }

  return { token, busy, error, fork, dismiss }
}

export type ShareFork = ReturnType<typeof useShareFork>
