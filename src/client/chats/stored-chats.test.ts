/*
 * Checks that chats survive being written part by part and read back, even when they change in
 * between, and that long cloud chats are cut to their newest rows.
 */
import { expect, it } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { newChatSession } from './new-session'
import { readStoredSessions, serializeSessionsForStorage } from './stored-chats'

const row = (id: string): ChatMessage => ({ id, role: 'user', content: id, createdAt: '' })

it('gives each chat as it was at one moment, the later ones as they are later', () => {
  const [empty, first, second] = [[], [row('a'), row('b')], [row('c')]].map((messages) =>
    newChatSession({ messages }),
  )
  const parts = serializeSessionsForStorage([empty!, first!, second!])
  let text = ''
  // Once the id of this chat appears, its rows are already turned into text, while the generator
  // has not reached the next chat.
  while (!text.includes(first!.id)) text += parts.next().value
  const before = structuredClone(first)
  first!.messages[1]!.content = 'changed'
  second!.messages.push(row('d'))
  // The change to the first chat comes too late to be written; the row pushed to the second is
  // still included.
  expect(JSON.parse(text + [...parts].join(''))).toEqual([empty, before, second])
  expect([...serializeSessionsForStorage([])].join('')).toBe('[]')
})

it('keeps the newest messages of a cloud chat, and that the server has more', () => {
  // Ordinals run from 1 to 250. The newest 200 are kept, so m50 with ordinal 51 becomes the first.
  const messages = Array.from({ length: 250 }, (_, n) => ({ ...row(`m${n}`), ordinal: n + 1 }))
  const cloudTranscript = { revision: 1, firstOrdinal: 1, hasOlder: false, rowFormat: 2 } as const
  const chat = newChatSession({ cloudChat: true, messages, cloudTranscript })
  const text = [...serializeSessionsForStorage([chat])].join('')
  expect(text).not.toContain('"m49"')
  const [stored] = readStoredSessions(text)
  expect(stored?.messages.map(({ id }) => id)).toEqual(messages.slice(50).map(({ id }) => id))
  expect(stored?.cloudTranscript).toMatchObject({ firstOrdinal: 51, hasOlder: true })
  // Only the written copy is cut, not the chat in use.
  expect(chat.messages).toHaveLength(250)
})
