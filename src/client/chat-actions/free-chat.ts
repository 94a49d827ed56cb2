import { postFreeChatInsert, postFreeChatInterrupt } from '@/api/chat/cloud-turns'
import { parseTooManyImagesError } from '@/api/chat/image-limit'
import type { AskUserStore } from '@/engine/ask-user-store'
import {
  decideInterrupt,
  isStopIntent,
  isThanks,
  normalizeInterruptDecision,
  wasUnderWay,
} from '@/engine/free-chat/interrupt-decision'
import { errorText } from '@/foundation/async/error-text'
import { toCloudTurnModelId } from '@/foundation/models/model-choice'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { givenIn } from '@/foundation/records/message-reader'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { addMessage, takenByServer } from '../chats/own-messages'
import type { SessionDetails } from '../chats/session-details'
import type { ChatSync } from '../cloud-chat/chat-sync'
import { isConnectionFailure, requireServerChat } from '../cloud-chat/remote-chat'
import { CloudChatCancelledError, CloudChatSendFailedError } from '../cloud-turn/sending'
import type { UserSettings } from '../settings/user-settings'
import type { RunningTurns } from '../turns/running-turns'
import type { FreeChat, FreeChatInsert, FreeChatMembers } from '../turns/send-chat'
import { switchFreeChat } from './chat-preferences'

/** Gives the server the time to file the message that it is asked about. */
const INTERRUPT_EVAL_DELAY_MS = 400

/** What is sent sooner after a question was written before it came. */
const READING_MS = 2000

interface FreeChatParts {
  account: Account
  askUserStore: AskUserStore
  chats: ChatBook
  details: SessionDetails
  settings: UserSettings
  turns: RunningTurns
  sync: ChatSync
  /** Answers what waits in a local chat in which no reply runs. */
  answerNext: (chatId: string) => void
}

export function openFreeChat(parts: FreeChatParts): FreeChat {
  const { account, askUserStore, chats, details, settings, turns, sync, answerNext } = parts
  const isOn = (chat: ChatSession) => Boolean(chat.freeChat) || settings.chat().freeChatDefault

  function adoptDefault(chat: ChatSession): void {
    if (!chat.freeChat && isOn(chat)) switchFreeChat(chat, true)
  }

  const join: FreeChat['join'] = async (chat, { id, ...message }) => {
    if (!chats.has(chat)) throw new CloudChatCancelledError()
    const { auth, serverSessionId } = requireServerChat(account, chat)
    const modelId = toCloudTurnModelId(chat.modelId)
    const text = message.content.trim()
    const taken = await postFreeChatInsert(auth, serverSessionId, text, { ...message, modelId })
    chats.changeMessage(chat.id, id, { id: taken.userMessageId, ...takenByServer(chat) })
    void chats.whenSaved()
  }

  /** The message shows at once, and stays as failed when the server doesn't take it. */
  async function insertIntoCloudChat(chat: ChatSession, input: FreeChatInsert): Promise<void> {
    requireServerChat(account, chat)
    const message = addMessage(chat, {
      role: 'user',
      ...givenIn(input),
      clientDelivery: 'sending',
    })
    chats.change(chat, {})
    void chats.whenSaved()
    const isThere = () => chat.messages.some(({ id }) => id === message.id)
    try {
      await turns.sendInOrder(chat.id, async () => {
        await input.whenKept
        await join(chat, message)
      })
      await sync.refresh(chat.id)
    } catch (error) {
      if (!chats.has(chat)) throw new CloudChatCancelledError()
      if (parseTooManyImagesError(error)) {
        chats.change(chat, { messages: chat.messages.filter(({ id }) => id !== message.id) })
        throw error
      }
      // Sending it again can't help until the user has signed in anew.
      account.recordRefusal(error)
      chats.changeMessage(chat.id, message.id, { clientDelivery: 'failed' })
      // Perhaps only the answer was lost: what the server has is not in the list as failed after this.
      if (isConnectionFailure(error)) await sync.refresh(chat.id)
      if (isThere()) throw new CloudChatSendFailedError(errorText(error), { cause: error })
    }
  }

  /**
   * What the user writes under a question of an agent on this device is the answer: their message would
   * wait for good, and the agent with it. It stands before the reply, which may have to go on later.
   */
  function answerQuestion(chat: ChatSession, message: ChatMessage, sentAt: number): void {
    const { messages } = chat
    const reply = messages.findLast(({ role, turnOutcome }) => role !== 'user' && !turnOutcome)
    const question = askUserStore
      .getSummary()
      .pendingRequests.find(({ sessionId }) => sessionId === chat.id)
    if (!question || sentAt - Date.parse(question.createdAt) < READING_MS) return
    if (!reply?.replyToMessageIds || message.images?.length) return
    // The one ends the reply, as at any other moment; the other may be for what was done before.
    if (isStopIntent(message.content) || isThanks(message.content)) return
    const answering = { ...reply, replyToMessageIds: [...reply.replyToMessageIds, message.id] }
    chats.change(chat, {
      messages: messages
        .filter(({ id }) => id !== message.id)
        .toSpliced(messages.indexOf(reply), 1, message, answering),
    })
    const answers = question.questions
      .slice(0, 1)
      .map(({ id }) => ({ questionId: id, selectedOptionIds: [], otherText: message.content }))
    askUserStore.respond({ requestId: question.id, cancelled: false, answers })
  }

  const evaluateFreeChatInterrupt: FreeChatMembers['evaluateFreeChatInterrupt'] = async ({
    sessionId,
    newUserMessage,
  }) => {
    await chats.whenLoaded()
    const chat = chats.require(sessionId)
    const { messages, cloudChat } = chat
    const streamId = turns.streamOf(sessionId)
    const reply = messages.findLast(({ role, turnOutcome }) => role === 'assistant' && !turnOutcome)
    // By now, the answer to this very message may be under way, perhaps without a row yet.
    const isLater = streamId && !(reply && wasUnderWay(messages, reply, newUserMessage))
    const isIdle = cloudChat && !turns.isRunning(sessionId)
    if (isLater || isIdle) return normalizeInterruptDecision(null)
    if (!cloudChat) return { ...decideInterrupt(messages, reply, newUserMessage), streamId }

    const { auth, serverSessionId } = requireServerChat(account, chat)
    const answer = await postFreeChatInterrupt(auth, serverSessionId, newUserMessage)
    if (answer.interrupted) await sync.refresh(sessionId)
    return { ...normalizeInterruptDecision(answer.interrupt), streamId }
  }

  return {
    isOn,
    adoptDefault,
    join,

    evaluateSoon(chat, text) {
      if (!chats.has(chat) || !isOn(chat)) return
      setTimeout(() => {
        evaluateFreeChatInterrupt({ sessionId: chat.id, newUserMessage: text }).catch((error) =>
          console.warn('[free-chat] cloud interrupt eval failed:', error),
        )
      }, INTERRUPT_EVAL_DELAY_MS)
    },

    members: {
      async insertFreeChatMessage(input) {
        const { content, images, modelId, whenKept } = input
        const wasReplying = turns.isRunning(input.sessionId)
        const sentAt = Date.now()
        await chats.whenLoaded()
        const chat = chats.require(input.sessionId)
        adoptDefault(chat)
        if (!chat.freeChat) throw new Error('Free-chat mode is not enabled for this session.')
        if (!content.trim() && !images?.length) throw new Error('A message is required.')
        if (modelId) chat.modelId = modelId
        if (chat.cloudChat) await insertIntoCloudChat(chat, input)
        else {
          await turns.sendInOrder(chat.id, async () => whenKept)
          answerQuestion(chat, addMessage(chat, { role: 'user', ...givenIn(input) }), sentAt)
          // A reply that ended while the message was being kept has looked for it too early.
          if (wasReplying && !turns.isRunning(chat.id)) answerNext(chat.id)
        }
        // The user has signed out, or deleted the chat, since.
        if (!chats.has(chat)) throw new CloudChatCancelledError()
        chats.change(chat, {})
        if (!chat.cloudChat) await chats.whenSaved()
        return details.of(chats.require(chat.id))
      },

      evaluateFreeChatInterrupt,
    },
  }
}
