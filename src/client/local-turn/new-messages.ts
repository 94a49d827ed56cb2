import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'
import { timeInChat } from './time-in-chat'

const UNTITLED = ['', 'New Chat', 'New chat']
const MAX_TITLE_LENGTH = 48

type NewMessage = Pick<ChatMessage, 'role' | 'content'> & Partial<ChatMessage>

export function addMessage(session: ChatSession, fields: NewMessage): ChatMessage {
  const message = { id: crypto.randomUUID(), createdAt: timeInChat(session), ...fields }
  session.messages = [...session.messages, message]
  session.updatedAt = message.createdAt
  return message
}

/** Names an untitled chat after its first message; false when it has a name or more messages. */
export function titleAfterFirstMessage(session: ChatSession): boolean {
  const [first, ...others] = session.messages.filter((message) => message.role === 'user')
  if (!first || others.length > 0 || !UNTITLED.includes(session.title)) return false
  const title = first.content.trim() || first.images?.[0]?.fileName || 'Image'
  session.title = cutText(title, MAX_TITLE_LENGTH)
  return true
}
