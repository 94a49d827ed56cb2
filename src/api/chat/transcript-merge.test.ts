import { describe, expect, it } from 'vitest'
import type { ChatMessage, CloudTranscriptCursor } from '@/foundation/records/chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'
import {
  mergeCloudTranscriptChanges,
  prependOlderTranscriptPage,
  trimTranscriptWindow,
} from './transcript-merge'

/** "b2" is the row b at ordinal 2, "b" one that the server does not have yet. */
const rows = (text: string, content = 'local'): ChatMessage[] =>
  text.split(' ').map((word) => ({
    id: word.charAt(0),
    role: 'user',
    content,
    createdAt: '',
    ...(word.length > 1 && { ordinal: Number(word.slice(1)) }),
  }))
const serverRows = (text: string) => rows(text, 'server') as ReceivedMessage[]
const mapRow = (row: ReceivedMessage) => row as ChatMessage
/** Local content is marked with "*". */
const show = (list: ChatMessage[]) =>
  list.map((row) => row.id + (row.ordinal ?? '') + (row.content === 'local' ? '*' : '')).join(' ')

const changes = (upserts: string, deletes = '') => ({
  detail: { id: 's', messages: [] },
  delta: {
    upserts: upserts ? serverRows(upserts) : [],
    deletes: [...deletes].map((id) => ({ id })),
  },
})
const wholeWindow = (text: string) => ({ detail: { id: 's', messages: serverRows(text) } })

describe('merging a load', () => {
  it.each([
    ['changes, new rows and deletions', 'a1 b2 c3', changes('b2 d4', 'a'), '', 'b2 c3* d4'],
    ['a change moves a row', 'a1 b2', changes('a3'), '', 'b2* a3'],
    ['a deletion wins over a change', 'a1 b2', changes('b2 c3', 'bc'), '', 'a1*'],
    ['a row still being written gets its place only', 'a1 b', changes('b2'), 'b', 'a1* b2*'],
    ['a window replaces what is not pending', 'a1 b2 x', wholeWindow('b2 c3'), '', 'b2 c3'],
    ['a window keeps a row just sent, at the end', 'a1 x', wholeWindow('b2 c3'), 'x', 'b2 c3 x*'],
    ['a window with the pending row', 'x y', wholeWindow('b2 x3'), 'xy', 'b2 x3* y*'],
  ])('%s', (_, local, load, pending, expected) => {
    const merged = mergeCloudTranscriptChanges(rows(local), load, mapRow, new Set(pending))
    expect(show(merged)).toBe(expected)
  })

  it('leaves the very same rows when nothing changed', () => {
    const local = rows('a1 b2')
    expect(mergeCloudTranscriptChanges(local, changes(''), mapRow)).toBe(local)
  })
})

const cursor: CloudTranscriptCursor = { revision: 7, firstOrdinal: 5, hasOlder: true, rowFormat: 2 }

describe('paging backwards', () => {
  it('puts an older page in front and asks for a reload when its revision is older', () => {
    const window = { firstOrdinal: 3, hasOlder: false }
    const page = { messages: serverRows('c3 d4 e5'), window, revision: 6 }
    const result = prependOlderTranscriptPage(rows('e5 f6 x'), cursor, page, mapRow)
    expect(show(result.rows)).toBe('c3 d4 e5* f6* x*')
    expect(result.needsSync).toBe(true)
    expect(result.cursor).toEqual({ revision: 6, firstOrdinal: 3, hasOlder: false, rowFormat: 2 })
  })

  it('only learns from an empty page that nothing is older', () => {
    const local = rows('e5')
    const page = { messages: [], window: { firstOrdinal: 0, hasOlder: false }, revision: 8 }
    expect(prependOlderTranscriptPage(local, cursor, page, mapRow)).toEqual({
      rows: local,
      cursor: { ...cursor, hasOlder: false },
      needsSync: false,
    })
  })
})

it.each([
  ['a1 b2', 'a1* b2*', 5, true],
  ['a1 b2 c3 d4', 'b2* c3* d4*', 2, true],
  ['a1 b c3 d4', 'c3* d4*', 3, true],
  ['a1 b c d', 'a1* b* c* d*', 5, true],
])('trims %s to %s', (before, after, firstOrdinal, hasOlder) => {
  const result = trimTranscriptWindow(rows(before), cursor, 3)
  expect(show(result.rows)).toBe(after)
  expect(result.cursor).toEqual({ ...cursor, firstOrdinal, hasOlder })
})
