import { lastPlainLine } from '@/engine/reply/plain-line'
import type { ChatMessage, ChatSession, LastWords } from '@/foundation/records/chat-records'
import { lastMessageCreatedAt, toEpochMs } from '@/foundation/records/session-times'
import { cutText } from '@/foundation/values/cut-text'

/** More than a line of any list holds. */
const WORDS_LENGTH = 120

export const lastWordsAt = (
  at: string,
  messages: readonly Pick<ChatMessage, 'content'>[],
): LastWords => ({ at, text: cutText(lastPlainLine(messages), WORDS_LENGTH) })

/** What to remember of messages that leave the device; nothing when the server has newer ones. */
export function lastWordsOf({ messages, serverLastMessageAt }: ChatSession): LastWords | undefined {
  const isNewest = toEpochMs(lastMessageCreatedAt(messages)) >= toEpochMs(serverLastMessageAt)
  return serverLastMessageAt && isNewest ? lastWordsAt(serverLastMessageAt, messages) : undefined
}

/** Undefined when it is not known, or outdated. */
export function knownLastWords({ lastWords, serverLastMessageAt }: ChatSession) {
  if (!serverLastMessageAt) return ''
  return lastWords?.at === serverLastMessageAt ? lastWords.text : undefined
}
