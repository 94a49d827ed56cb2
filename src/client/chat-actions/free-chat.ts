import { postFreeChatInsert, postFreeChatInterrupt } from '@/api/chat/cloud-turns'
import {
  decideInterrupt,
  normalizeInterruptDecision,
  wasUnderWay,
} from '@/engine/free-chat/interrupt-decision'
import { toCloudTurnModelId } from '@/foundation/models/model-choice'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { addMessage } from '../chats/own-messages'
import type { SessionDetails } from '../chats/session-details'
import { type ChatSync, hasArrived } from '../cloud-chat/chat-sync'
import { requireServerChat } from '../cloud-chat/remote-chat'
import type { UserSettings } from '../settings/user-settings'
import type { RunningTurns } from '../turns/running-turns'
import type { FreeChat, FreeChatInsert, FreeChatMembers } from '../turns/send-chat'
import { switchFreeChat } from './chat-preferences'

/** Gives the server the time to file the message that it is asked about. */
const INTERRUPT_EVAL_DELAY_MS = 400

interface FreeChatParts {
  account: Account
  chats: ChatBook
  details: SessionDetails
  settings: UserSettings
  turns: RunningTurns
  sync: ChatSync
}

export function openFreeChat(parts: FreeChatParts): FreeChat {
  const { account, chats, details, settings, turns, sync } = parts
  const isOn = (chat: ChatSession) => Boolean(chat.freeChat) || settings.chat().freeChatDefault

  function adoptDefault(chat: ChatSession): void {
    if (!chat.freeChat && isOn(chat)) switchFreeChat(chat, true)
  }

  async function insertIntoCloudChat(
    chat: ChatSession,
    { content, images, quoteMessageId }: FreeChatInsert,
  ): Promise<void> {
    const { auth, serverSessionId } = requireServerChat(account, chat)
    const modelId = toCloudTurnModelId(chat.modelId)
    const message = { modelId, images, quoteMessageId }
    const text = content.trim()
    const before = chat.messages
    try {
      await postFreeChatInsert(auth, serverSessionId, text, message)
      await sync.refresh(chat.id)
    } catch (error) {
      if (!(await hasArrived(sync, chat, { text, before, error }))) throw error
    }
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
        const { content, images, modelId } = input
        await chats.whenLoaded()
        const chat = chats.require(input.sessionId)
        adoptDefault(chat)
        if (!chat.freeChat) throw new Error('Free-chat mode is not enabled for this session.')
        if (!content.trim() && !images?.length) throw new Error('A message is required.')
        if (modelId) chat.modelId = modelId
        if (chat.cloudChat) await insertIntoCloudChat(chat, input)
        else addMessage(chat, { role: 'user', content, ...(images?.length && { images }) })
        chats.change(chats.require(chat.id), {})
        if (!chat.cloudChat) await chats.whenSaved()
        return details.of(chats.require(chat.id))
      },

      evaluateFreeChatInterrupt,
    },
  }
}
