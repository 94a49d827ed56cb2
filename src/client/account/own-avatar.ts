import {
  AVATAR_PENDING_POLL_MS,
  type AvatarState,
  avatarStateChanged,
  isAvatarPending,
} from '@/api/media/avatar-state'
import { invalidateAvatarCaches } from '@/api/media/media-url-cache'
import { fetchOwnAvatar, postOwnAvatar } from '@/api/media/own-avatar'
import type { Account } from './account'

interface AvatarUpload {
  bytes: Uint8Array<ArrayBuffer>
  fileName: string
  mimeType: string
}

export interface OwnAvatarMembers {
  uploadAvatar(
    upload: AvatarUpload,
  ): Promise<{ avatar: AvatarState } | { error: string; code?: string }>
}

/** An uploaded picture is reviewed: until that is over, the server is asked now and then. */
export function ownAvatarMembers(account: Account): OwnAvatarMembers {
  let polling: ReturnType<typeof setInterval> | undefined

  function adopt(avatar: AvatarState): void {
    invalidateAvatarCaches(account.state.avatar)
    account.change({ avatar })
  }

  function syncPoll(): void {
    const { avatar, accessToken } = account.state
    if (isAvatarPending(avatar) && accessToken) {
      polling ??= setInterval(refreshOwnAvatar, AVATAR_PENDING_POLL_MS)
    } else {
      clearInterval(polling)
      polling = undefined
    }
  }

  async function refreshOwnAvatar(): Promise<void> {
    const auth = account.auth()
    if (!auth) return syncPoll()
    const result = await fetchOwnAvatar(auth)
    if (!account.isSignedInWith(auth)) return
    if (result.ok) {
      if (avatarStateChanged(account.state.avatar, result.avatar)) adopt(result.avatar)
    } else if (result.status === 401 || result.status === 403) {
      account.reportFailure({ code: 'AUTH_EXPIRED', message: result.error })
    }
  }

  account.onChange(syncPoll)
  syncPoll()

  return {
    async uploadAvatar(upload) {
      const auth = account.auth()
      if (!auth) return { error: 'Not signed in' }
      const result = await postOwnAvatar(auth, upload)
      if (!result.ok) return { error: result.error, code: result.code }
      if (account.isSignedInWith(auth)) adopt(result.avatar)
      return { avatar: result.avatar }
    },
  }
}
