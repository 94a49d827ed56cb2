import { postSessionRewind } from '@/api/chat/cloud-sessions'
import { loadCloudTranscript } from '@/api/chat/cloud-transcript'
import { repliesToEarlier } from '@/engine/free-chat/reply-debt'
import { isFork } from '@/foundation/records/chat-interactions'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import type { ChatSync } from '../cloud-chat/chat-sync'
import { CLOUD_CHAT_SIGN_IN_REQUIRED } from '../cloud-chat/remote-chat'
import type { ChatLog } from '../local-turn/chat-log'
import type { RunningTurns } from '../turns/running-turns'

/** Takes a chat back to before a message, so that the user can write it anew. */
export interface SessionRewindMembers {
  /** Removes a user message and all that follows it, but for replies to earlier ones. */
  truncateSessionLocal(
    sessionId: string,
    userMessageId: string,
  ): Promise<{ removedMessageCount: number }>
  rewindSession(sessionId: string, userMessageId: string): Promise<SessionDetail>
}

export function sessionRewindMembers({
  account,
  chats,
  details,
  turns,
  sync,
  log,
}: {
  account: Account
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  sync: Pick<ChatSync, 'apply'>
  log: Pick<ChatLog, 'record'>
}): SessionRewindMembers {
  async function truncateSessionLocal(sessionId: string, userMessageId: string) {
    await chats.whenLoaded()
    const chat = chats.get(sessionId)
    const rewindToIndex =
      chat?.messages.findIndex(({ id, role }) => id === userMessageId && role === 'user') ?? -1
    if (!chat || rewindToIndex < 0) return { removedMessageCount: 0 }

    // Their messages would be answered anew, and their agents do their work again.
    const kept = repliesToEarlier(chat.messages, userMessageId)
    const messages = [...chat.messages.slice(0, rewindToIndex), ...kept]
    const removedMessageCount = chat.messages.length - messages.length
    if (isFork({ messages: chat.messages.slice(rewindToIndex) })) chat.isRewrittenFork = true
    chats.change(chat, { messages, updatedAt: new Date().toISOString() })
    await chats.whenSaved()
    await log.record(sessionId, {
      event: 'session-rewound',
      messageId: userMessageId,
      summary: `Rewound chat from edited user message (${removedMessageCount} message(s) removed)`,
      debugContent: JSON.stringify({ removedMessageCount, rewindToIndex }),
    })
    return { removedMessageCount }
  }

  async function rewindCloudSession(chat: ChatSession, serverId: string, messageId: string) {
    const auth = account.requireCloudAuth(CLOUD_CHAT_SIGN_IN_REQUIRED)
    const { detail } = await postSessionRewind(auth, serverId, messageId)
    const load = detail
      ? { detail }
      : await loadCloudTranscript(auth, serverId, chat.cloudTranscript)
    sync.apply(chat.id, load)
    await chats.whenSaved()
  }

  return {
    truncateSessionLocal,

    async rewindSession(sessionId, userMessageId) {
      await chats.whenLoaded()
      const chat = chats.require(sessionId)
      if (turns.isRunning(sessionId)) {
        throw new Error('Wait for the active response to finish before editing this message.')
      }
      const { cloudChat, serverSessionId } = chat
      if (cloudChat && serverSessionId) {
        await rewindCloudSession(chat, serverSessionId, userMessageId)
      } else {
        await truncateSessionLocal(sessionId, userMessageId)
      }
      return details.of(chats.require(sessionId))
    },
  }
}
