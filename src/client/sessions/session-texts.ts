import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'

/** Below this length a message is written anew as quickly as it is looked through for changes. */
const LONG_TEXT = 20_000

interface KnownText {
  text: string
  /** What the message held then. */
  values: unknown[]
}

/** Photos take long to write as JSON, so the text of their message is kept until it changes. */
const longTexts = new WeakMap<ChatMessage, KnownText>()

/**
 * The chats as one JSON list, made part by part as they are asked for. The records may change in
 * between: each message is written as it is when its turn comes.
 */
export function* serializeSessionsForStorage(sessions: Iterable<ChatSession>): Generator<string> {
  let chatStart = '['
  for (const { messages, ...marks } of [...sessions]) {
    yield `${chatStart}${JSON.stringify(marks).slice(0, -1)},"messages":`
    let messageStart = '['
    for (const message of [...messages]) {
      yield messageStart + textOf(message)
      messageStart = ','
    }
    yield messageStart === '[' ? '[]}' : ']}'
    chatStart = ','
  }
  yield chatStart === '[' ? '[]' : ']'
}

function textOf(message: ChatMessage): string {
  const known = longTexts.get(message)
  if (known && holdsSame(valuesIn(message), known.values)) return known.text
  const text = JSON.stringify(message)
  if (text.length >= LONG_TEXT) longTexts.set(message, { text, values: valuesIn(message) })
  else longTexts.delete(message)
  return text
}

/** All that a record holds, at any depth, in one list. It shares the texts and so costs little. */
function valuesIn(value: unknown): unknown[] {
  if (typeof value !== 'object' || value === null) return [value]
  const entries = Object.entries(value)
  return [Array.isArray(value), entries.length, ...entries.flatMap(([k, v]) => [k, ...valuesIn(v)])]
}

const holdsSame = (a: unknown[], b: unknown[]) =>
  a.length === b.length && a.every((value, index) => value === b[index])
