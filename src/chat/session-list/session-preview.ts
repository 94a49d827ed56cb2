import type { SessionSummary } from '@/client/chats/session-records'
import { lastPlainLine } from '@/engine/reply/plain-line'
import type { Translate } from '@/foundation/i18n/translate'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'

const PREVIEW_LENGTH = 120

/** What was said last in a chat, in one line; where that is unknown, how much was said. */
export function sessionPreviewText(
  session: { messages: readonly ChatMessage[] } | null,
  { lastWords, messageCount }: Pick<SessionSummary, 'lastWords' | 'messageCount'>,
  t: Translate,
): string {
  const line = lastPlainLine(session?.messages ?? []) || lastWords
  if (line) return cutText(line, PREVIEW_LENGTH)
  return messageCount > 0 ? t('chat.message_count', { count: messageCount }) : ''
}
