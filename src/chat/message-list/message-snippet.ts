import { namedText, withoutMarkdown } from '@/engine/reply/plain-line'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'

const SNIPPET_LENGTH = 36

/** A message in one short line, as where another one answers it. */
export function messageSnippet(
  { content, images }: Pick<ChatMessage, 'content' | 'images'>,
  imageLabel: string,
  maxLength = SNIPPET_LENGTH,
): string {
  const text = withoutMarkdown(namedText(content))
  if (text.length > maxLength) return `${cutText(text, maxLength)}…`
  return text || (images?.length ? imageLabel : '…')
}
