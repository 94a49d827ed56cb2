import { namedText } from '@/engine/reply/plain-line'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'

const SNIPPET_LENGTH = 36
/** Bold, code, headings and quotes; single stars and lines may belong to names and sums. */
const MARKDOWN_SIGNS = /\*\*|`+|^[ \t]*(?:#{1,6}|>)[ \t]+/gm

/** A message in one short line, as where another one answers it. */
export function messageSnippet(
  { content, images }: Pick<ChatMessage, 'content' | 'images'>,
  imageLabel: string,
  maxLength = SNIPPET_LENGTH,
): string {
  const text = namedText(content).replace(MARKDOWN_SIGNS, '').replace(/\s+/g, ' ').trim()
  if (text.length > maxLength) return `${cutText(text, maxLength)}…`
  return text || (images?.length ? imageLabel : '…')
}
