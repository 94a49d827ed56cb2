import type { HttpResult } from '@/api/http/http-result'
import { nativeGetJson } from '@/api/http/native-http'
import { joinServerUrl } from '@/api/http/server-url'
import { avatarStateChanged } from '@/api/media/avatar-state'
import { invalidateAvatarCaches } from '@/api/media/media-url-cache'
import type { ModelEntry } from '@/foundation/models/model-entries'
import { asPlainObject, type JsonObject } from '@/foundation/values/json-values'
import { resolveMaxSyncFileBytes } from '@/vault/cycle/rules'
import type { MobileClient } from '../mobile-client'
import { authChangesOfRefresh } from './auth-answers'
import type { AuthState } from './auth-records'

export interface AccountRefreshMembers {
  /** The account as the server has it now; nothing when it could not be asked. */
  refreshUserData(): Promise<AuthState | undefined>
  refreshAvailableModels(): Promise<void>
  getAvailableModels(): ModelEntry[]
  _applySyncFileSizeLimit(): void
}

export function accountRefreshMembers(
  client: Pick<
    MobileClient,
    | 'account'
    | 'accountEpoch'
    | 'authState'
    | 'getServerUrl'
    | 'syncManager'
    | '_accountApiHeaders'
    | '_availableModels'
    | '_changeAuth'
    | '_emitAuthFailure'
    | '_resumeCloudTurnsOnStartup'
  >,
): AccountRefreshMembers {
  /** The answer, or nothing when it is no use: signed out, failed, or for an account that has left. */
  async function ask(path: string): Promise<JsonObject | undefined> {
    const headers = client._accountApiHeaders()
    if (!headers) return undefined
    const epoch = client.accountEpoch
    const url = joinServerUrl(client.getServerUrl(), path)
    const result: HttpResult = await nativeGetJson(url, headers)
    if (epoch !== client.accountEpoch) return undefined
    if (result.authFailure) client._emitAuthFailure(result.authFailure)
    return result.ok ? asPlainObject(result.data) : undefined
  }

  async function refreshAvailableModels(): Promise<void> {
    const answer = await ask('/api/client/models')
    if (Array.isArray(answer?.models)) client.account.offerModels(answer.models)
    if (Array.isArray(answer?.searchProviders)) {
      client._changeAuth({ searchProviders: answer.searchProviders })
    }
  }

  return {
    async refreshUserData() {
      try {
        const answer = await ask('/api/client/me')
        if (!answer) return undefined
        const changes = authChangesOfRefresh(answer, client.authState.user)
        const { avatar } = client.authState
        if (changes.avatar && avatarStateChanged(avatar, changes.avatar)) {
          invalidateAvatarCaches(avatar)
        }
        if (changes.user) {
          const { credit, username } = changes.user
          const time = new Date().toLocaleTimeString()
          console.info(
            `[Auth] Refreshed credits from server: ${credit} (user=${username}) at ${time}`,
          )
        }
        if (Object.keys(changes).length > 0) client._changeAuth(changes)
        await refreshAvailableModels()
        void client._resumeCloudTurnsOnStartup()
        return client.authState
      } catch (error) {
        console.warn('[Auth] The account could not be refreshed:', error)
        return undefined
      }
    },

    refreshAvailableModels: () =>
      refreshAvailableModels().catch((error) =>
        console.warn('[Auth] The model list could not be refreshed:', error),
      ),

    getAvailableModels: () => client._availableModels,

    _applySyncFileSizeLimit() {
      client.syncManager.setMaxSyncFileBytes(resolveMaxSyncFileBytes(client.authState.storage))
    },
  }
}
