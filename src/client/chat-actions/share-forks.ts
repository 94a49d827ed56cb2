import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { importShareMessages } from '@/api/shares/share-import'
import { parseShareForkLink } from '@/api/shares/share-links'
import { canForkShare, fetchShare, postShareFork } from '@/api/shares/shares'
import { Listeners, type Unsubscribe } from '@/foundation/state/listeners'
import { cutText } from '@/foundation/values/cut-text'
import type { Account } from '../account/account'
import type { SessionDetail } from '../chats/session-records'
import type { SessionLifecycleMembers } from './session-lifecycle'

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
  account: Pick<Account, 'cloudAuth' | 'epoch'>,
  { createSession, getSession }: Pick<SessionLifecycleMembers, 'createSession' | 'getSession'>,
): ShareForkMembers {
  let pending: ShareForkRequest | null = null
  const listeners = new Listeners<ShareForkRequest>()

  return {
    async forkShare(sharedToken, target) {
      const token = sharedToken.trim()
      if (!token) throw new Error('Share token is required')
      const auth = account.cloudAuth()
      if (!auth) throw new Error(SIGN_IN_REQUIRED)
      const { epoch } = account
      const share = await fetchShare(auth.webUrl, token, auth)
      if (!canForkShare(share)) {
        throw new CloudChatApiError(share.isOwner ? '不能 Fork 自己的分享' : '此分享不可 Fork', 403)
      }
      const title = `Fork · ${cutText(share.title || '分享的对话', MAX_SHARE_TITLE_LENGTH)}`

      if (target === 'cloud') {
        const { sessionId: existingServerSessionId } = await postShareFork(auth, token)
        if (epoch !== account.epoch) throw new Error(SIGN_IN_REQUIRED)
        const options = { title, cloudChat: true, existingServerSessionId }
        const { id } = await createSession(options)
        return getSession(id, { forceRefresh: true })
      }
      const copies = await importShareMessages(auth.webUrl, token, share)
      const initialMessages = copies.map((message) => ({ ...message, origin: 'share' }))
      if (initialMessages.length === 0) throw new Error('分享没有可导入的消息')
      if (epoch !== account.epoch) throw new Error(SIGN_IN_REQUIRED)
      return createSession({ title, initialMessages })
    },

    handleShareForkDeepLinkUrl(url) {
      const link = parseShareForkLink(url)
      if (!link) return false
      pending = { token: link.token }
      listeners.notifyEach(pending)
      return true
    },

    onShareForkDeepLink(listener) {
      const unsubscribe = listeners.add(listener)
      let isListening = true
      queueMicrotask(() => {
        if (pending && isListening) listener(pending)
      })
      return () => {
        isListening = false
        unsubscribe()
      }
    },

    peekShareForkDeepLink: () => pending,

    clearShareForkDeepLink() {
      pending = null
    },
  }
}

const SIGN_IN_REQUIRED = 'Fork 分享需要先登录 Orbel 账号。'
