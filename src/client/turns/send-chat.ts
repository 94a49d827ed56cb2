import type { InterruptDecision } from '@/engine/free-chat/interrupt-decision'
import {
  findModelByName,
  type ModelEntry,
  modelLacksVision,
} from '@/foundation/models/model-entries'
import type { ChatMessage, ChatSession, GivenMessage } from '@/foundation/records/chat-records'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetail } from '../chats/session-records'

export interface SendChatRequest extends GivenMessage {
  sessionId: string
  modelId?: string
  reasoningEffort?: string
  /**
   * Ends when the words are stored as sent. The message shows before, but goes nowhere: an app that is
   * killed would offer them as unsent.
   */
  whenKept?: Promise<void>
}

export interface SendChatOptions {
  /** Local chats: write on in that reply. */
  continueAssistantMessageId?: string
  /** Local chats: answer these messages in a new reply. */
  repayReplyToIds?: string[]
  /** Cloud chats: run the chat again from that message. */
  rewindFromMessageId?: string
}

export interface SendChatResult {
  streamId: string
  session: SessionDetail
  assistantMessageId: string
}

export type SendChat = (
  request: SendChatRequest,
  options?: SendChatOptions,
) => Promise<SendChatResult>

export type FreeChatInsert = Omit<SendChatRequest, 'reasoningEffort'>

export interface FreeChatMembers {
  insertFreeChatMessage(input: FreeChatInsert): Promise<SessionDetail>
  /** `streamId` names the reply that the decision is about. */
  evaluateFreeChatInterrupt(input: {
    sessionId: string
    newUserMessage: string
  }): Promise<InterruptDecision & { streamId?: string }>
}

/** In a free chat the user writes on while a reply runs. */
export interface FreeChat {
  members: FreeChatMembers
  isOn(chat: ChatSession): boolean
  /** Switches a chat over to the default; the caller saves it. */
  adoptDefault(chat: ChatSession): void
  /** Gives the server a message of the chat to be answered after the reply that runs there. */
  join(chat: ChatSession, message: ChatMessage): Promise<void>
  /** Lets the server judge soon whether the running reply is to make way for a new message. */
  evaluateSoon(chat: ChatSession, text: string): void
}

/** Takes every message: the reply is written on the server or here, as its chat is. */
export function sendInChat(
  chats: ChatBook,
  { toServer, toLocalAgent }: { toServer: SendChat; toLocalAgent: SendChat },
): SendChat {
  return async (request, options = {}) => {
    await chats.whenLoaded()
    if (!chats.require(request.sessionId).cloudChat) return toLocalAgent(request, options)
    if (options.continueAssistantMessageId) {
      throw new Error('云端聊天暂不支持从断点续写当前回合，请发送新消息或等待服务端完成。')
    }
    if (options.repayReplyToIds?.length) throw new Error('云端聊天暂不支持畅聊还债。')
    return toServer(request, options)
  }
}

/** A model without vision would answer as if nothing had been shown to it. */
export function refuseUnseenImages(
  models: readonly ModelEntry[],
  { images, modelId = 'auto' }: SendChatRequest,
): void {
  if (images?.length && modelLacksVision(modelId, findModelByName(models, modelId))) {
    throw new Error('当前模型不支持图片，请切换模型后重试')
  }
}
