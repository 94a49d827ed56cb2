import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { importShareMessages } from '@/api/shares/share-import'
import { parseShareForkLink } from '@/api/shares/share-links'
import { canForkShare, fetchShare, postShareFork } from '@/api/shares/shares'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { cutText } from '@/foundation/values/cut-text'
import type { MobileClient } from '../mobile-client'
import type { SessionDetail } from './session-records'

const MAX_SHARE_TITLE_LENGTH = 100

export interface ShareForkRequest {
  token: string
}

/** Going on with a conversation that somebody shared, as a chat of one's own. */
export interface ShareForkMembers {
  forkShare(token: string, target: 'cloud' | 'local'): Promise<SessionDetail>
  /** True when the link asks for a copy of a shared conversation. */
  handleShareForkDeepLinkUrl(url: string): boolean
  /** A link that waits is told to every new listener, until it is cleared. */
  onShareForkDeepLink(listener: (request: ShareForkRequest) => void): Unsubscribe
  peekShareForkDeepLink(): ShareForkRequest | null
  clearShareForkDeepLink(): void
}

export function shareForkMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | 'createSession'
    | 'getSession'
    | '_getCloudAuth'
    | '_pendingShareForkToken'
    | '_shareForkListeners'
  >,
): ShareForkMembers {
  function pendingRequest(): ShareForkRequest | null {
    const token = client._pendingShareForkToken
    return token ? { token } : null
  }

  return {
    async forkShare(sharedToken, target) {
      const token = sharedToken.trim()
      if (!token) throw new Error('Share token is required')
      const auth = client._getCloudAuth()
      if (!auth) throw new Error(SIGN_IN_REQUIRED)
      const epoch = client.accountEpoch
      const share = await fetchShare(auth.webUrl, token, auth)
      if (!canForkShare(share)) {
        throw new CloudChatApiError(share.isOwner ? '不能 Fork 自己的分享' : '此分享不可 Fork', 403)
      }
      const title = `Fork · ${cutText(share.title || '分享的对话', MAX_SHARE_TITLE_LENGTH)}`

      if (target === 'cloud') {
        const { sessionId: existingServerSessionId } = await postShareFork(auth, token)
        if (epoch !== client.accountEpoch) throw new Error(SIGN_IN_REQUIRED)
        const options = { title, cloudChat: true, existingServerSessionId }
        const { id } = await client.createSession(options)
        return client.getSession(id, { forceRefresh: true })
      }
      const initialMessages = await importShareMessages(auth.webUrl, token, share)
      if (initialMessages.length === 0) throw new Error('分享没有可导入的消息')
      if (epoch !== client.accountEpoch) throw new Error(SIGN_IN_REQUIRED)
      return client.createSession({ title, initialMessages })
    },

    handleShareForkDeepLinkUrl(url) {
      const link = parseShareForkLink(url)
      if (!link) return false
      client._pendingShareForkToken = link.token
      client._shareForkListeners.notifyEach({ token: link.token })
      return true
    },

    onShareForkDeepLink(listener) {
      const unsubscribe = client._shareForkListeners.add(listener)
      let isListening = true
      queueMicrotask(() => {
        const request = pendingRequest()
        if (request && isListening) listener(request)
      })
      return () => {
        isListening = false
        unsubscribe()
      }
    },

    peekShareForkDeepLink: pendingRequest,

    clearShareForkDeepLink() {
      client._pendingShareForkToken = null
    },
  }
}

const SIGN_IN_REQUIRED = 'Fork 分享需要先登录 Orbel 账号。'
