import { postMessageReaction } from '@/api/chat/cloud-turns'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { toggleUserReaction } from '@/foundation/records/message-reactions'
import type { MobileClient } from '../mobile-client'
import { keepAndShow } from '../sessions/keep-and-show'
import { requireSession } from '../sessions/required-session'
import type { SessionDetail } from '../sessions/session-records'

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
  client: Pick<
    MobileClient,
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_requireCloudSessionRemote'
    | '_sessions'
    | '_toSessionDetail'
  >,
): MessageReactionMembers {
  return {
    async reactToChatMessage({ sessionId, messageId, emoji, on }) {
      const { auth, serverSessionId } = client._requireCloudSessionRemote(sessionId)
      // Looked up each time: what the server tells meanwhile replaces the messages.
      const findMessage = () =>
        client._sessions.get(sessionId)?.messages.find(({ id }) => id === messageId)
      const setReactions = (reactions: ChatMessage['reactions']) => {
        const message = findMessage()
        if (message) message.reactions = reactions?.length ? reactions : undefined
        return keepAndShow(client, requireSession(client, sessionId))
      }
      const before = findMessage()?.reactions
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
