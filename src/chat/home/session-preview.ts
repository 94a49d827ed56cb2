/*
 * Makes the preview by walking the messages from the newest back to the first that leaves any
 * text.
 */
import { stripProtocolMarkers, stripThinking } from '@/engine/reply/thinking-text'
import { cutText } from '@/foundation/cut-text'
import type { Translate } from '@/foundation/i18n/translate'
import type { ChatMessage } from '@/foundation/records/chat-records'

const PREVIEW_LENGTH = 120

const IMAGES = /!\[[^\]]*\]\([^)]*\)|\[Image:[^\]]*\]/g
const MARKDOWN_SIGNS = /[#>*_~`]+/g

/** The last thing said in a chat, as one line of plain text. */
export function sessionPreviewText(
  session: { messages: readonly ChatMessage[] } | null,
  messageCount: number,
  t: Translate,
): string {
  for (const { content } of session?.messages.toReversed() ?? []) {
    const text = plainLine(content)
    if (text) return cutText(text, PREVIEW_LENGTH)
  }
  // Reached when no message leaves text, or the session is null.
  return messageCount > 0 ? t('chat.message_count', { count: messageCount }) : ''
}

/**
 * Spaces are joined last, because the removals leave gaps: 'a > b' becomes 'a b'. A message that
 * is only an image ends up empty and is passed over.
 */
const plainLine = (content: string) =>
  stripThinking(stripProtocolMarkers(content))
    .replace(IMAGES, '')
    .replace(MARKDOWN_SIGNS, '')
    .replace(/\s+/g, ' ')
    .trim()
