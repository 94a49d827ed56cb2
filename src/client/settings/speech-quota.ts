import { withCurrentDeviceHeaders } from '@/api/account/device-identity'
import {
  type AsrQuota,
  isAsrAvailable,
  isAsrQuotaExhausted,
  normalizeAsrQuota,
} from '@/api/speech-credentials'
import type { Account } from '../account/account'

const TOLD_FIELDS = [
  'enabled',
  'configured',
  'used',
  'limit',
  'remaining',
  'yearMonth',
] as const satisfies (keyof AsrQuota)[]

interface AsrCredentialAuth {
  webUrl: string
  accessToken: string
  headers: Record<string, string>
}

/** How much of the month's dictation is left to the account. */
export interface SpeechQuotaMembers {
  getAsrStatus(): AsrQuota | null
  setAsrStatus(status: unknown): void
  /** One more dictation was begun; without the server's count it is counted here. */
  noteAsrCredentialIssued(status?: unknown): void
  isAsrFeatureAvailable(): boolean
  isAsrQuotaExceeded(): boolean
  getAsrCredentialAuth(): AsrCredentialAuth | null
}

export function speechQuotaMembers(account: Account): SpeechQuotaMembers {
  const quota = () => account.state.asr ?? null
  const isAvailable = () => Boolean(account.state.accessToken) && isAsrAvailable(quota())

  function setStatus(status: unknown): void {
    const asr = normalizeAsrQuota(status)
    const known = quota()
    if (TOLD_FIELDS.every((field) => asr?.[field] === known?.[field])) return
    account.change({ asr })
  }

  return {
    getAsrStatus: quota,
    setAsrStatus: setStatus,

    noteAsrCredentialIssued(status) {
      const known = quota()
      if (status) return setStatus(status)
      if (!known) return
      const used = known.used + 1
      setStatus({ ...known, used, remaining: Math.max(0, known.limit - used) })
    },

    isAsrFeatureAvailable: isAvailable,
    isAsrQuotaExceeded: () => isAsrQuotaExhausted(quota()),

    getAsrCredentialAuth() {
      const { accessToken } = account.state
      if (!accessToken || !isAvailable()) return null
      return { webUrl: account.serverUrl, accessToken, headers: withCurrentDeviceHeaders({}) }
    },
  }
}
