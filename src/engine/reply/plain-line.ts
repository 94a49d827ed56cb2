import { wikilinksToWords } from '@/foundation/markdown/wikilink-text'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { replyBodyText, stripProtocolMarkers } from './thinking-text'

// Names and addresses have limits: a text full of opened brackets would be searched to its end for each.
const IMAGES = /!\[[^\]]{0,500}\]\([^)]{0,2000}\)|\[Image:[^\]]{0,500}\]/g
const LINKS = /\[((?:[^[\]]|\[[^[\]]*\]){1,500})\]\([^)]{0,2000}\)/g
const TABLE_RULES = /^[ \t]*\|[ \t:|-]+\|[ \t]*$/gm
const TABLE_ROWS = /^[ \t]*\|(.*)\|[ \t]*$/gm
const MARKDOWN_SIGNS = /[#>*_~`]+/g
/** Bold, code, headings and quotes; single stars and lines may belong to names and sums. */
const CERTAIN_SIGNS = /\*\*|`+|^[ \t]*(?:#{1,6}|>)[ \t]+/gm

/** As a whole: in '"Dune" explained' the signs belong to the words. */
const QUOTED = /^(?:"([^"]*)"|'((?:[^']|'(?=\w))*)'|“([^“”]*)”)$/

/** In one line, with all that may be meant as it stands. */
export const withoutMarkdown = (text: string) =>
  text.replace(CERTAIN_SIGNS, '').replace(/\s+/g, ' ').trim()

/** The title that a model gave when it was asked for one; empty when it gave none. */
export function titleInAnswer(answer: string): string {
  const withoutQuotes = (text: string) => text.trim().replace(QUOTED, '$1$2$3').trim()
  const title = withoutQuotes(withoutMarkdown(replyBodyText(stripProtocolMarkers(answer))))
  const slanted = /^([*_])(.+)\1$/.exec(title)?.[2]
  return slanted ? withoutQuotes(slanted) : title
}

/** A message without its thoughts, markers and pictures, and with the names of links instead of addresses. */
export const namedText = (content: string) =>
  wikilinksToWords(replyBodyText(stripProtocolMarkers(content)).replace(IMAGES, ''))
    .replace(LINKS, '$1')
    .replace(TABLE_RULES, '')
    .replace(TABLE_ROWS, '$1')

/** A message as one line of plain text; empty when it holds no words. */
const plainLine = (content: string) =>
  namedText(content).replace(MARKDOWN_SIGNS, '').replace(/\s+/g, ' ').trim()

/** The newest words among the messages. */
export function lastPlainLine(messages: readonly Pick<ChatMessage, 'content'>[]): string {
  for (const { content } of messages.toReversed()) {
    const line = plainLine(content)
    if (line) return line
  }
  return ''
}
