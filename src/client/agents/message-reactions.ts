import { postMessageReaction } from '@/api/chat/cloud-turns'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { toggleUserReaction } from '@/foundation/records/message-reactions'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import { requireRemote } from '../cloud-chat/remote-chat'

export interface MessageReactionMembers {
  /** Shown at once, and taken back when the server refuses it. Rejects in local chats. */
  reactToChatMessage(input: {
    sessionId: string
    messageId: string
    emoji: string
    on: boolean
  }): Promise<SessionDetail>
}

export function messageReactionMembers(
  account: Account,
  chats: ChatBook,
  details: SessionDetails,
): MessageReactionMembers {
  return {
    async reactToChatMessage({ sessionId, messageId, emoji, on }) {
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      const setReactions = (reactions: ChatMessage['reactions']) => {
        chats.changeMessage(sessionId, messageId, {
          reactions: reactions?.length ? reactions : undefined,
        })
        return details.of(chats.require(sessionId))
      }
      const message = chats.require(sessionId).messages.find(({ id }) => id === messageId)
      const before = message?.reactions
      setReactions(toggleUserReaction(before, emoji, on))
      try {
        return setReactions(await postMessageReaction(auth, serverSessionId, messageId, emoji, on))
      } catch (error) {
        setReactions(before)
        throw error
      }
    },
  }
}
