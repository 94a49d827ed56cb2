import type { ChatSession } from '@/foundation/records/chat-records'

/**
 * The chats as one JSON list, made part by part as they are asked for: the list can be tens of
 * megabytes long, and the page must not stand still while it is written. The chats may change in
 * between, but each is written as it was at one moment: its marks say how far its messages go.
 */
export function* serializeSessionsForStorage(sessions: ChatSession[]): Generator<string> {
  let separator = '['
  for (const { messages, ...marks } of sessions) {
    const rows = messages.map((message) => JSON.stringify(message))
    yield `${separator}${JSON.stringify(marks).slice(0, -1)},"messages":[`
    for (const [index, row] of rows.entries()) yield index ? `,${row}` : row
    yield ']}'
    separator = ','
  }
  yield separator === '[' ? '[]' : ']'
}
