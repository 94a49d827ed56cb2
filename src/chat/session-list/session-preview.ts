import { lastPlainLine } from '@/engine/reply/plain-line'
import type { Translate } from '@/foundation/i18n/translate'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'

const PREVIEW_LENGTH = 120

/** What was said last in a chat, in one line, or how much was said. */
export function sessionPreviewText(
  session: { messages: readonly ChatMessage[] } | null,
  messageCount: number,
  t: Translate,
): string {
  const line = lastPlainLine(session?.messages ?? [])
  if (line) return cutText(line, PREVIEW_LENGTH)
  return messageCount > 0 ? t('chat.message_count', { count: messageCount }) : ''
}
