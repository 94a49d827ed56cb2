import { requestAccount } from '@/api/account/account-request'
import type { AuthFailure, HttpResult } from '@/api/http/http-result'
import { joinServerUrl } from '@/api/http/server-url'
import { avatarStateChanged } from '@/api/media/avatar-state'
import { invalidateAvatarCaches } from '@/api/media/media-url-cache'
import type { ModelEntry } from '@/foundation/models/model-entries'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { asPlainObject, type JsonObject } from '@/foundation/values/json-values'
import type { Account } from './account'
import { authChangesOfRefresh } from './auth-answers'
import type { AuthState } from './auth-records'

const ACCOUNT_PATH = '/api/client/me'

/** Who is signed in, as known here and as the server has it now. */
export interface AccountRefreshMembers {
  getAuthState(): Promise<AuthState>
  getAuthStateSync(): AuthState
  onAuthStateChanged(listener: (state: AuthState) => void): Unsubscribe
  onAuthFailure(listener: (failure: AuthFailure) => void): Unsubscribe
  canUseCloudChat(): boolean
  /** Whether the account has a model that titles chats. */
  canTitleChats(): boolean
  /** Asks the server whether the sign-in still holds; null when it does or nobody can tell. */
  checkAuth(): Promise<AuthFailure | null>
  /** The account as the server has it now; nothing when it could not be asked. */
  refreshUserData(): Promise<AuthState | undefined>
  refreshAvailableModels(): Promise<void>
  getAvailableModels(): ModelEntry[]
}

export function accountRefreshMembers(
  account: Account,
  onRefreshed: () => void,
): AccountRefreshMembers {
  /** Nothing when signed out, also in the meantime: the answer says nothing of the next account. */
  async function request(path: string): Promise<HttpResult | undefined> {
    const headers = account.headers()
    if (!headers) return undefined
    const { epoch } = account
    const result = await requestAccount({ url: joinServerUrl(account.serverUrl, path), headers })
    if (epoch !== account.epoch) return undefined
    if (result.authFailure) account.reportFailure(result.authFailure)
    return result
  }

  async function ask(path: string): Promise<JsonObject | undefined> {
    const result = await request(path)
    return result?.ok ? asPlainObject(result.data) : undefined
  }

  async function refreshAvailableModels(): Promise<void> {
    const answer = await ask('/api/client/models')
    if (Array.isArray(answer?.models)) account.offerModels(answer.models)
    if (Array.isArray(answer?.searchProviders)) {
      account.change({ searchProviders: answer.searchProviders })
    }
  }

  async function refresh(): Promise<AuthState | undefined> {
    const answer = await ask(ACCOUNT_PATH)
    if (!answer) return undefined
    const { avatar, user } = account.state
    const changes = authChangesOfRefresh(answer, user)
    if (changes.avatar && avatarStateChanged(avatar, changes.avatar)) {
      invalidateAvatarCaches(avatar)
    }
    if (changes.user) {
      const { credit, username } = changes.user
      const time = new Date().toLocaleTimeString()
      console.info(`[Auth] Refreshed credits from server: ${credit} (user=${username}) at ${time}`)
    }
    if (Object.keys(changes).length > 0) account.change(changes)
    await refreshAvailableModels()
    onRefreshed()
    return account.state
  }

  return {
    getAuthState: async () => ({ ...account.state }),
    getAuthStateSync: () => ({ ...account.state }),
    onAuthStateChanged: account.onChange,
    onAuthFailure: account.onFailure,
    canUseCloudChat: () => account.state.mode === 'proxy' && Boolean(account.state.accessToken),
    canTitleChats: () => account.canAskAside,

    async checkAuth() {
      if (!account.headers()) return { code: 'AUTH_MISSING' }
      const result = await request(ACCOUNT_PATH)
      return result?.authFailure ?? null
    },

    refreshUserData: () =>
      refresh().catch((error) => {
        console.warn('[Auth] The account could not be refreshed:', error)
        return undefined
      }),

    refreshAvailableModels: () =>
      refreshAvailableModels().catch((error) =>
        console.warn('[Auth] The model list could not be refreshed:', error),
      ),

    getAvailableModels: () => account.models,
  }
}
