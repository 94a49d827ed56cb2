import {
  AVATAR_PENDING_POLL_MS,
  type AvatarState,
  avatarStateChanged,
  isAvatarPending,
} from '@/api/media/avatar-state'
import { invalidateAvatarCaches } from '@/api/media/media-url-cache'
import { fetchOwnAvatar, postOwnAvatar } from '@/api/media/own-avatar'
import type { MobileClient } from '../mobile-client'
import { isSignedInWith } from './auth-records'

interface AvatarUpload {
  bytes: Uint8Array<ArrayBuffer>
  fileName: string
  mimeType: string
}

export interface OwnAvatarMembers {
  uploadAvatar(
    upload: AvatarUpload,
  ): Promise<{ avatar: AvatarState } | { error: string; code?: string }>
  _refreshOwnAvatar(): Promise<void>
  /** An uploaded picture is reviewed: until that is over, the server is asked now and then. */
  _syncAvatarPendingPoll(): void
}

export function ownAvatarMembers(
  client: Pick<
    MobileClient,
    'authState' | 'avatarPollTimer' | '_changeAuth' | '_emitAuthFailure' | '_getAccountAuth'
  >,
): OwnAvatarMembers {
  function adopt(avatar: AvatarState): void {
    invalidateAvatarCaches(client.authState.avatar)
    client._changeAuth({ avatar })
  }

  function syncPoll(): void {
    const { avatar, accessToken } = client.authState
    const shouldRun = isAvatarPending(avatar) && Boolean(accessToken)
    if (shouldRun && !client.avatarPollTimer) {
      client.avatarPollTimer = setInterval(refreshOwnAvatar, AVATAR_PENDING_POLL_MS)
    } else if (!shouldRun && client.avatarPollTimer) {
      clearInterval(client.avatarPollTimer)
      client.avatarPollTimer = null
    }
  }

  async function refreshOwnAvatar(): Promise<void> {
    const auth = client._getAccountAuth()
    if (!auth) return syncPoll()
    const result = await fetchOwnAvatar(auth)
    if (!isSignedInWith(client.authState, auth)) return
    if (result.ok) {
      if (avatarStateChanged(client.authState.avatar, result.avatar)) adopt(result.avatar)
    } else if (result.status === 401 || result.status === 403) {
      client._emitAuthFailure({ code: 'AUTH_EXPIRED', message: result.error })
    }
  }

  return {
    async uploadAvatar(upload) {
      const auth = client._getAccountAuth()
      if (!auth) return { error: 'Not signed in' }
      const result = await postOwnAvatar(auth, upload)
      if (!result.ok) return { error: result.error, code: result.code }
      if (isSignedInWith(client.authState, auth)) adopt(result.avatar)
      return { avatar: result.avatar }
    },

    _refreshOwnAvatar: refreshOwnAvatar,
    _syncAvatarPendingPoll: syncPoll,
  }
}
