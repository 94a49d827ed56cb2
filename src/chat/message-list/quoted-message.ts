import type { Translate } from '@/foundation/i18n/translate'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { messageSnippet } from '../message-snippet'

/** How a row names the message that it answers; the user can go to one that is shown. */
export function quoteOf(
  { quoteMessageId }: ChatMessage,
  shown: readonly ChatMessage[],
  t: Translate,
): { quoteLabel?: string; quoteTargetId?: string } {
  if (!quoteMessageId) return {}
  const quoted = shown.find(({ id }) => id === quoteMessageId)
  if (!quoted) return { quoteLabel: t('chat.quote.earlier') }
  const text = messageSnippet(quoted, t('chat.quote.image'))
  return { quoteLabel: t('chat.quote.reply_to', { text }), quoteTargetId: quoteMessageId }
}
