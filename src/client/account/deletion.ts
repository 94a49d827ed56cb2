import { requestAccount } from '@/api/account/account-request'
import {
  type AccountDeletionRequest,
  normalizeAccountDeletionRequest,
} from '@/api/account/deletion'
import type { HttpResult } from '@/api/http/http-result'
import { joinServerUrl } from '@/api/http/server-url'
import { asPlainObject, asText } from '@/foundation/values/json-values'
import type { Account } from './account'

const PATH = '/api/account/deletion-request'

interface DeletionFailure {
  ok: false
  error: string
  code?: string
  status: number
}

type DeletionAnswer<Success> = Promise<({ ok: true } & Success) | DeletionFailure>

export interface AccountDeletionMembers {
  getAccountDeletionRequest(): DeletionAnswer<{ request: AccountDeletionRequest | null }>
  requestAccountDeletion(input: {
    confirm?: 'DELETE'
    confirmUsername?: string
    reason?: string
    locale?: string
  }): DeletionAnswer<{ request: AccountDeletionRequest }>
  cancelAccountDeletionRequest(): DeletionAnswer<unknown>
}

export function accountDeletionMembers(account: Account): AccountDeletionMembers {
  const url = (path = '') => joinServerUrl(account.serverUrl, PATH + path)
  const signInRequired: DeletionFailure = { ok: false, error: 'Sign in required', status: 401 }

  function failureOf(result: HttpResult, fallback: string): DeletionFailure {
    const { status, error, authFailure, data } = result
    if (authFailure) {
      account.reportFailure(authFailure)
      return { ok: false, error: error || 'Authentication failed', status }
    }
    const code = asText(asPlainObject(data)?.code)
    return { ok: false, error: error || fallback, ...(code && { code }), status }
  }

  return {
    async getAccountDeletionRequest() {
      const headers = account.headers()
      if (!headers) return signInRequired
      const result = await requestAccount({ url: url(), headers })
      if (result.status === 404) return { ok: true, request: null }
      if (!result.ok) return failureOf(result, 'Failed to load deletion request')
      return { ok: true, request: normalizeAccountDeletionRequest(result.data) }
    },

    async requestAccountDeletion({ confirmUsername, reason, locale }) {
      const headers = account.headers()
      if (!headers) return signInRequired
      const confirmation =
        confirmUsername === undefined ? { confirm: 'DELETE' } : { confirmUsername }
      const body = { ...confirmation, ...(reason && { reason }), ...(locale && { locale }) }
      const result = await requestAccount({ method: 'POST', url: url(), headers, body })
      if (!result.ok) return failureOf(result, 'Failed to submit deletion request')
      const request = normalizeAccountDeletionRequest(result.data)
      if (request) return { ok: true, request }
      return { ok: false, error: 'Unexpected server response', status: result.status }
    },

    async cancelAccountDeletionRequest() {
      const headers = account.headers()
      if (!headers) return signInRequired
      const result = await requestAccount({
        method: 'POST',
        url: url('/cancel'),
        headers,
        body: {},
      })
      // Another device may have withdrawn it.
      if (result.ok || result.status === 404) return { ok: true }
      return failureOf(result, 'Failed to cancel deletion request')
    },
  }
}
