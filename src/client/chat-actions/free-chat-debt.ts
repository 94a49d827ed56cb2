import {
  findFreeChatReplyDebt,
  findUnheardMessages,
  isCutOffEachTime,
  nextMessageToAnswer,
} from '@/engine/free-chat/reply-debt'
import { findModelByName } from '@/foundation/models/model-entries'
import { resolveReasoningEffort } from '@/foundation/models/reasoning-effort'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import type { ChatSync } from '../cloud-chat/chat-sync'
import type { RunningTurns } from '../turns/running-turns'
import type { FreeChat, SendChat, SendChatResult } from '../turns/send-chat'
import type { TurnControlMembers } from './turn-control'

interface FreeChatRepay {
  sessionId: string
  /** Which messages to answer; without them the oldest that has no answer. */
  replyToMessageIds?: string[]
  /** All that have no answer, in one reply. */
  mergeAllDebt?: boolean
  /** Without it the one that the user has picked. */
  modelId?: string
  reasoningEffort?: string
}

interface FreeChatDebtParts {
  account: Pick<Account, 'models'>
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  freeChat: FreeChat
  sync: ChatSync
  sendChat: SendChat
  stopChat: TurnControlMembers['stopChat']
}

export interface FreeChatDebtMembers {
  discardFreeChatInFlight(input: { sessionId: string; streamId?: string }): Promise<SessionDetail>
  repayFreeChat(input: FreeChatRepay): Promise<SendChatResult>
}

/** What the user wrote on while a reply ran is answered after it. */
export interface FreeChatDebt {
  members: FreeChatDebtMembers
  /** Answers the oldest message without an answer, when a turn of the chat has just ended well. */
  repayNext(chatId: string): void
  /** For a chat that the user comes back to, whose last messages may not have had a reply by then. */
  answerUnheard(chat: ChatSession): void
}

export function freeChatDebt(parts: FreeChatDebtParts): FreeChatDebt {
  const { account, chats, details, turns, freeChat, sync, sendChat, stopChat } = parts
  /**
   * Where a chat's unheard messages begin, while they are answered: to look at an old chat must not set
   * an agent to work on what failed there long ago.
   */
  const unheardFrom = new WeakMap<ChatSession, string>()

  async function repay(input: FreeChatRepay): Promise<SendChatResult> {
    const { sessionId, replyToMessageIds, mergeAllDebt } = input
    await chats.whenLoaded()
    const chat = chats.require(sessionId)
    const { modelId = chat.modelId } = input
    const { capabilities } = findModelByName(account.models, modelId ?? '') ?? {}
    const { reasoningEffort = resolveReasoningEffort(modelId, capabilities) } = input
    if (chat.cloudChat) throw new Error('Free-chat repay is not available for cloud chats yet.')
    freeChat.adoptDefault(chat)
    if (turns.isRunning(sessionId)) {
      throw new Error('A response is already in progress for this chat.')
    }
    const debt = findFreeChatReplyDebt(chat.messages)
    const repayReplyToIds = replyToMessageIds?.length
      ? debt.filter((id) => replyToMessageIds.includes(id))
      : debt.slice(0, mergeAllDebt ? undefined : 1)
    if (repayReplyToIds.length === 0) throw new Error('No free-chat reply debt to repay.')
    return sendChat({ sessionId, content: '', modelId, reasoningEffort }, { repayReplyToIds })
  }

  const mayAnswer = (chat: ChatSession) => !chat.cloudChat && !turns.isRunning(chat.id)

  function answer(chat: ChatSession, messageId: string): void {
    repay({ sessionId: chat.id, replyToMessageIds: [messageId] }).then(
      // No screen has asked for this reply, so each is told of it before its first word.
      () => chats.announce(chat),
      (error) => console.warn('[free-chat] repay failed:', error),
    )
  }

  return {
    members: {
      async discardFreeChatInFlight({ sessionId, streamId }) {
        await chats.whenLoaded()
        const chat = chats.require(sessionId)
        freeChat.adoptDefault(chat)
        const running = turns.streamOf(sessionId)
        if (streamId && streamId !== running) return details.of(chat)
        await stopChat({ sessionId, reason: 'interrupted' })
        if (chat.cloudChat) await sync.refresh(sessionId)
        return details.of(chats.require(sessionId))
      },

      repayFreeChat: repay,
    },

    repayNext(chatId) {
      const chat = chats.get(chatId)
      if (!chat || !mayAnswer(chat) || !freeChat.isOn(chat)) return
      const first = chat.messages.findIndex(({ id }) => id === unheardFrom.get(chat))
      const next = nextMessageToAnswer(chat.messages.slice(Math.max(first, 0)))
      if (next) answer(chat, next)
      else unheardFrom.delete(chat)
    },

    answerUnheard(chat) {
      const unheard = findUnheardMessages(chat.messages)
      const [oldest] = unheard
      if (!oldest || !mayAnswer(chat)) return
      const next = unheard.find((id) => !isCutOffEachTime(chat.messages, id))
      if (next) {
        unheardFrom.set(chat, oldest)
        answer(chat, next)
        return
      }
      // Only one that counts as stopped can go on when the user asks for it.
      const reply = chat.messages.findLast(({ role }) => role === 'assistant')
      if (reply) chats.changeMessage(chat.id, reply.id, { turnOutcome: 'stopped' })
    },
  }
}
