import type { CloudAuth } from '@/api/http/client-headers'
import type { AuthFailure } from '@/api/http/http-result'
import { nativeGetJson } from '@/api/http/native-http'
import { joinServerUrl } from '@/api/http/server-url'
import type { Unsubscribe } from '@/foundation/state/listeners'
import type { MobileClient } from '../mobile-client'
import type { AuthState } from './auth-records'

export interface AuthStateMembers {
  getAuthState(): Promise<AuthState>
  getAuthStateSync(): AuthState
  onAuthStateChanged(listener: (state: AuthState) => void): Unsubscribe
  onAuthFailure(listener: (failure: AuthFailure) => void): Unsubscribe
  /** Asks the server whether the sign-in still holds; null when it does or nobody can tell. */
  checkAuth(): Promise<AuthFailure | null>
  canUseCloudChat(): boolean
  _emitAuthFailure(failure: AuthFailure): void
  /** Takes over what is news about the account, and tells everybody. */
  _changeAuth(changes: Partial<AuthState>): void
  /** For calls that any signed-in account may make. */
  _getAccountAuth(): CloudAuth | null
  /** For cloud chats and orbels, which only some accounts have. */
  _getCloudAuth(): CloudAuth | null
  _requireCloudAuth(): CloudAuth
  _llmApiKey(): string | null
  _canUseOnlineSummaryScene(): boolean
  /** The key under which the signed-in profile keeps a setting. */
  _accountStorageKey(baseKey: string): string
}

export function authStateMembers({ account }: Pick<MobileClient, 'account'>): AuthStateMembers {
  function llmApiKey(): string | null {
    const { mode, liteLlmKey, accessToken } = account.state
    return mode === 'direct' ? liteLlmKey : accessToken
  }

  return {
    getAuthState: async () => ({ ...account.state }),
    getAuthStateSync: () => ({ ...account.state }),
    onAuthStateChanged: account.onChange,
    onAuthFailure: account.onFailure,

    async checkAuth() {
      const headers = account.headers()
      if (!headers) return { code: 'AUTH_MISSING' }
      const url = joinServerUrl(account.serverUrl, '/api/client/me')
      const { authFailure } = await nativeGetJson(url, headers)
      if (authFailure) account.reportFailure(authFailure)
      return authFailure
    },

    canUseCloudChat: () => account.state.mode === 'proxy' && Boolean(account.state.accessToken),

    _emitAuthFailure: (failure) => account.reportFailure(failure),
    _changeAuth: (changes) => account.change(changes),
    _getAccountAuth: () => account.auth(),
    _getCloudAuth: () => account.cloudAuth(),
    _requireCloudAuth: () => account.requireCloudAuth(),
    _llmApiKey: llmApiKey,
    _canUseOnlineSummaryScene: () =>
      account.state.mode === 'proxy' && Boolean(llmApiKey() && account.state.litellmUrl),
    _accountStorageKey: (baseKey) => account.storageKey(baseKey),
  }
}
