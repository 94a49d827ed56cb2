import { stripThinking } from '@/engine/reply/thinking-text'
import { applyImageReplayStrategy } from '@/foundation/models/image-replay'
import { toOpenAiMessages } from '@/foundation/models/model-messages'
import type { Chat, StoredMessage } from '../chats/chat-record'
import type { MediaStore } from '../core/media-store'
import type { ModelMessage } from '../model/completion'

/** Older messages beyond this are left out; it fits into the context of today's models. */
const MAX_LETTERS = 120_000

/** The chat as the model reads it, up to the reply that is being written. */
export function modelHistory(chat: Chat, reply: StoredMessage, media: MediaStore): ModelMessage[] {
  const before = chat.messages.slice(0, chat.messages.indexOf(reply))
  const spoken = before
    .map((message) => ({ ...message, content: textFor(chat, message) }))
    .filter(({ content, images }) => content || images?.length)
  const messages = applyImageReplayStrategy(newest(spoken)).map((message) => ({
    ...message,
    images: message.images?.map((image) => {
      const file = image.ref ? media.find(chat.accountId, image.ref) : undefined
      return file ? { ...image, base64: Buffer.from(file.bytes).toString('base64') } : image
    }),
  }))
  return toOpenAiMessages(messages)
}

function textFor(chat: Chat, message: StoredMessage): string {
  if (message.role === 'assistant') return stripThinking(message.content)
  const quoted = chat.messages.find(({ id }) => id === message.quoteMessageId)
  if (!quoted) return message.content
  const quote = stripThinking(quoted.content).slice(0, 500).replace(/^/gm, '> ')
  return `${quote}\n\n${message.content}`
}

function newest<Message extends { content: string }>(messages: Message[]): Message[] {
  let letters = 0
  const first = messages.findLastIndex(({ content }) => {
    letters += content.length
    return letters > MAX_LETTERS
  })
  return messages.slice(Math.min(first + 1, messages.length - 1))
}
