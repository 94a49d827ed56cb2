import { currentDeviceId } from '@/api/account/device-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import type { AuthFailure } from '@/api/http/http-result'
import { nativeGetJson } from '@/api/http/native-http'
import { joinServerUrl } from '@/api/http/server-url'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { removeLocal, writeLocal } from '@/foundation/state/local-store'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'
import type { MobileClient } from '../mobile-client'
import type { AuthState } from './auth-records'

export const AUTH_STATE_KEY = 'orbel_auth_state'
export const AVAILABLE_MODELS_KEY = 'orbel_available_models'
const ANONYMOUS_PROFILE = 'anonymous'

export interface AuthStateMembers {
  getAuthState(): Promise<AuthState>
  getAuthStateSync(): AuthState
  onAuthStateChanged(listener: (state: AuthState) => void): Unsubscribe
  onAuthFailure(listener: (failure: AuthFailure) => void): Unsubscribe
  /** Asks the server whether the sign-in still holds; null when it does or nobody can tell. */
  checkAuth(): Promise<AuthFailure | null>
  canUseCloudChat(): boolean
  _emitAuthFailure(failure: AuthFailure): void
  _persistAuth(): void
  _notifyAuth(): void
  /** Takes over what is news about the account, and tells everybody. */
  _changeAuth(changes: Partial<AuthState>): void
  /** For calls that any signed-in account may make. */
  _getAccountAuth(): CloudAuth | null
  /** For cloud chats and orbels, which only some accounts have. */
  _getCloudAuth(): CloudAuth | null
  _requireCloudAuth(): CloudAuth
  _llmApiKey(): string | null
  _canUseOnlineSummaryScene(): boolean
  _profileStorageId(): string
  /** The key under which the signed-in profile keeps a setting. */
  _accountStorageKey(baseKey: string): string
}

export function authStateMembers(
  client: Pick<
    MobileClient,
    | 'authState'
    | 'authListeners'
    | 'authFailureListeners'
    | 'credentials'
    | 'currentEnv'
    | 'getServerUrl'
    | '_accountApiHeaders'
    | '_chatNotify'
    | '_syncAvatarPendingPoll'
  >,
): AuthStateMembers {
  const isProxyMode = () => client.authState.mode === 'proxy'
  const profileId = () => accountIdOfUser(client.authState.user) ?? ANONYMOUS_PROFILE

  function llmApiKey(): string | null {
    const { mode, liteLlmKey, accessToken } = client.authState
    return mode === 'direct' ? liteLlmKey : accessToken
  }

  function getAccountAuth(): CloudAuth | null {
    const { accessToken } = client.authState
    const webUrl = client.getServerUrl()
    return accessToken && webUrl ? { webUrl, accessToken, deviceId: currentDeviceId() } : null
  }

  const getCloudAuth = () => (isProxyMode() ? getAccountAuth() : null)

  function emitAuthFailure(failure: AuthFailure): void {
    client.authFailureListeners.notify(failure)
  }

  /** The two secrets go to the device's safe place, everything else to local storage. */
  function persistAuth(): void {
    const { accessToken, liteLlmKey, ...record } = client.authState
    const signedIn = record.user !== null
    client.credentials.set('access-token', signedIn ? accessToken : null)
    client.credentials.set('llm-proxy-key', signedIn ? liteLlmKey : null)
    if (signedIn) {
      writeLocal(AUTH_STATE_KEY, JSON.stringify({ ...record, env: client.currentEnv }))
    } else {
      removeLocal(AUTH_STATE_KEY)
      removeLocal(AVAILABLE_MODELS_KEY)
    }
  }

  function notifyAuth(): void {
    persistAuth()
    try {
      client.authListeners.notify(client.authState)
    } finally {
      client._syncAvatarPendingPoll()
      client._chatNotify.sync()
    }
  }

  return {
    getAuthState: async () => ({ ...client.authState }),
    getAuthStateSync: () => ({ ...client.authState }),
    onAuthStateChanged: client.authListeners.add,
    onAuthFailure: client.authFailureListeners.add,

    async checkAuth() {
      const headers = client._accountApiHeaders()
      if (!headers) return { code: 'AUTH_MISSING' }
      const url = joinServerUrl(client.getServerUrl(), '/api/client/me')
      const { authFailure } = await nativeGetJson(url, headers)
      if (authFailure) emitAuthFailure(authFailure)
      return authFailure
    },

    canUseCloudChat: () => isProxyMode() && Boolean(client.authState.accessToken),

    _emitAuthFailure: emitAuthFailure,
    _persistAuth: persistAuth,

    _notifyAuth: notifyAuth,

    _changeAuth(changes) {
      client.authState = { ...client.authState, ...changes }
      notifyAuth()
    },

    _getAccountAuth: getAccountAuth,
    _getCloudAuth: getCloudAuth,

    _requireCloudAuth() {
      const auth = getCloudAuth()
      if (!auth) throw new Error('云端奥贝需要登录 Orbel 账号。')
      return auth
    },

    _llmApiKey: llmApiKey,
    _canUseOnlineSummaryScene: () =>
      isProxyMode() && Boolean(llmApiKey() && client.authState.litellmUrl),
    _profileStorageId: profileId,
    _accountStorageKey: (baseKey) => `${baseKey}__${profileId()}`,
  }
}
