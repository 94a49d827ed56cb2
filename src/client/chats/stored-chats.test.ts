import { expect, it } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { newChatSession } from './new-session'
import { serializeSessionsForStorage } from './stored-chats'

const row = (id: string): ChatMessage => ({ id, role: 'user', content: id, createdAt: '' })

it('gives each chat as it was at one moment, the later ones as they are later', () => {
  const [empty, first, second] = [[], [row('a'), row('b')], [row('c')]].map((messages) =>
    newChatSession({ messages }),
  )
  const parts = serializeSessionsForStorage([empty!, first!, second!])
  let text = ''
  while (!text.includes(first!.id)) text += parts.next().value
  const before = structuredClone(first)
  first!.messages[1]!.content = 'changed'
  second!.messages.push(row('d'))
  expect(JSON.parse(text + [...parts].join(''))).toEqual([empty, before, second])
  expect([...serializeSessionsForStorage([])].join('')).toBe('[]')
})
