import { toolResultText } from '@/engine/markers/tool-markers'
import type { ChatMessage } from '@/foundation/records/chat-records'

/** What JSON and the source of a page write in place of a letter. */
const LETTER_CODE = /\\u([\da-f]{4})/gi
const NO_LETTERS = /\\[nrt]|&#?\w+;|[^\p{L}\p{N}\\&]+|[\\&]/gu

/** Whoever quotes a text writes its quotes, brackets and breaks in a way of their own. */
const lettersOf = (text: string): string =>
  text
    .replace(LETTER_CODE, (_, code: string) => String.fromCharCode(parseInt(code, 16)))
    .replace(NO_LETTERS, '')
    .toLowerCase()

/** The source of a page colours its examples of code word by word. */
const TAG = /<[^<>]*>/g

/** A quote may leave out what is long. */
const OMISSION = /…|\.{3}/

/**
 * Tells whether something that the model wrote stands in what it has read: in the user's messages, in a
 * conversation that somebody shared, or in what tools gave. Others may have written that, and the model
 * only shows it. `name` is a part of it that no way of quoting changes.
 */
export function quoteFinder(
  messages: readonly ChatMessage[],
): (written: string, name: string) => boolean {
  /** By their names: an answer may hold hundreds of calls, and a chat takes seconds to look through. */
  const known = new Map<string, string[]>()

  function lettersOfTextsWith(name: string): string[] {
    const read = messages.flatMap(({ role, origin, content, toolExecutions = [] }) => [
      role === 'user' || origin === 'share' ? content : '',
      ...toolExecutions.map(toolResultText),
    ])
    return read
      .filter((text) => text.toLowerCase().includes(name.toLowerCase()))
      .flatMap((text) => [text, text.replace(TAG, '')].map(lettersOf))
  }

  return (written, name) => {
    const parts = written.split(OMISSION).map(lettersOf)
    const read = known.get(name) ?? lettersOfTextsWith(name)
    known.set(name, read)
    return read.some((letters) => parts.every((part) => letters.includes(part)))
  }
}
