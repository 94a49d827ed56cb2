import { expect, it } from 'vitest'
import type { ChatSession } from '@/foundation/records/chat-records'
import {
  collectSessionIds,
  dedupeCloudSessions,
  findSessionByAnyId,
  lastConversationMessageId,
} from './cloud-session-identity'

function chat(id: string, messageCount: number, fields: Partial<ChatSession>): ChatSession {
  const messages = Array.from({ length: messageCount }, () => ({ id: 'm' }))
  return { id, messages, updatedAt: '2026-01-01', cloudChat: true, ...fields } as ChatSession
}

it('merges records that a chain of shared server ids connects', () => {
  const sessions = [
    chat('a', 1, { serverSessionId: ' s1 ' }),
    chat('b', 3, { serverSessionId: 's1', llmSessionId: 's2' }),
    chat('local', 9, { cloudChat: false, llmSessionId: 's2' }),
    chat('c', 2, { llmSessionId: 's2' }),
    chat('other', 0, { serverSessionId: 's3' }),
  ]
  const result = dedupeCloudSessions(sessions)
  expect(result.sessions.map((session) => session.id)).toEqual(['b', 'local', 'other'])
  expect(result.removedIds).toEqual(['a', 'c'])
  expect(Object.fromEntries(result.replacements)).toEqual({ a: 'b', c: 'b' })
})

it('keeps the later of equally long records and gives it the ids it lacks', () => {
  const older = chat('a', 1, { serverSessionId: 's1', llmSessionId: 's2' })
  const later = chat('b', 1, { llmSessionId: 's2', updatedAt: '2026-01-02' })
  const { sessions } = dedupeCloudSessions([older, later])
  expect(sessions).toEqual([{ ...later, serverSessionId: 's1' }])
})

it('finds a chat by either server id, a local chat by none', () => {
  const cloud = chat('a', 0, { serverSessionId: 's1', llmSessionId: 's2' })
  const local = chat('b', 0, { cloudChat: false, llmSessionId: 's3' })
  expect([...collectSessionIds([cloud, local])]).toEqual(['s1', 's2'])
  expect(findSessionByAnyId([local, cloud], ' s2 ')).toBe(cloud)
  expect(findSessionByAnyId([local, cloud], 's3')).toBeUndefined()
  expect(findSessionByAnyId([local, cloud], ' ')).toBeUndefined()
})

it('names the last message of the conversation itself', () => {
  const rows = [
    { id: ' a ', role: 'user' },
    { id: ' ', role: 'assistant' },
    { id: 'c', role: 'system' },
  ]
  expect(lastConversationMessageId(rows)).toBe('a')
  expect(lastConversationMessageId([])).toBeUndefined()
})
