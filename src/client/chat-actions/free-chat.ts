import { postFreeChatInsert, postFreeChatInterrupt } from '@/api/chat/cloud-turns'
import {
  classifyFreeChatInterrupt,
  normalizeInterruptDecision,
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
import type { FreeChat, FreeChatInsert } from '../turns/send-chat'
import { switchFreeChat } from './chat-preferences'

/** Gives the server the time to file the message that it is asked about. */
const INTERRUPT_EVAL_DELAY_MS = 400

interface FreeChatParts {
  account: Account
  chats: ChatBook
  details: SessionDetails
  settings: UserSettings
  sync: ChatSync
}

export function openFreeChat({ account, chats, details, settings, sync }: FreeChatParts): FreeChat {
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

  return {
    isOn,
    adoptDefault,

    evaluateSoon(chat, text) {
      const auth = account.cloudAuth()
      const { cloudChat, serverSessionId } = chat
      if (!chats.has(chat) || !auth || !cloudChat || !serverSessionId || !isOn(chat)) return
      setTimeout(() => {
        postFreeChatInterrupt(auth, serverSessionId, text).catch((error) =>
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

      async evaluateFreeChatInterrupt({ sessionId, newUserMessage }) {
        await chats.whenLoaded()
        const chat = chats.require(sessionId)
        if (chat.cloudChat) {
          const { auth, serverSessionId } = requireServerChat(account, chat)
          const answer = await postFreeChatInterrupt(auth, serverSessionId, newUserMessage)
          if (answer.interrupted) await sync.refresh(sessionId)
          return normalizeInterruptDecision(answer.interrupt)
        }
        const reply = chat.messages.findLast(
          (message) => message.role === 'assistant' && !message.turnOutcome,
        )
        return classifyFreeChatInterrupt({
          newUserMessage,
          assistantCanonicalContent: reply?.content ?? '',
          hasRunningTool: reply?.toolExecutions?.some((tool) => tool.status === 'running') ?? false,
        })
      },
    },
  }
}
