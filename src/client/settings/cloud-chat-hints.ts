import { accountScopedKey } from '@/foundation/records/account-scope'
import { readLocal, removeLocal, writeLocal } from '@/foundation/state/local-store'
import type { ChatBook } from '../chats/chat-book'

const PREFER_CLOUD_KEY = 'orbel_prefer_cloud_chat'
const SUGGEST_CLOUD_KEY = 'orbel_suggest_cloud_chat'

/** Remembers that a local reply was cut off, so that a cloud chat is suggested for the next one. */
export const suggestCloudChat = () => writeLocal(accountScopedKey(SUGGEST_CLOUD_KEY), '1')

export interface CloudChatHintMembers {
  getPreferCloudChat(): boolean
  setPreferCloudChat(on: boolean): void
  shouldSuggestCloudChat(): boolean
  dismissCloudChatSuggestion(): void
  shouldShowCloudInterruptBanner(sessionId: string): boolean
  dismissCloudInterruptBanner(sessionId: string): void
}

export function cloudChatHintMembers(chats: ChatBook): CloudChatHintMembers {
  return {
    getPreferCloudChat: () => (readLocal(accountScopedKey(PREFER_CLOUD_KEY)) ?? '1') === '1',
    setPreferCloudChat: (on) => void writeLocal(accountScopedKey(PREFER_CLOUD_KEY), on ? '1' : '0'),
    shouldSuggestCloudChat: () => readLocal(accountScopedKey(SUGGEST_CLOUD_KEY)) === '1',
    dismissCloudChatSuggestion: () => removeLocal(accountScopedKey(SUGGEST_CLOUD_KEY)),

    shouldShowCloudInterruptBanner(sessionId) {
      const session = chats.get(sessionId)
      if (!session || session.cloudChat || session.cloudBannerDismissed) return false
      const lastReply = session.messages.findLast((message) => message.role === 'assistant')
      return lastReply?.turnOutcome === 'interrupted'
    },

    dismissCloudInterruptBanner(sessionId) {
      const session = chats.get(sessionId)
      if (session) chats.change(session, { cloudBannerDismissed: true })
    },
  }
}
