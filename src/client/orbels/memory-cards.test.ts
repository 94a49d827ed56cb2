import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/fetch.stub'
import type { ChatSession } from '@/foundation/records/chat-records'
import { memoryCardMembers } from './memory-cards'

afterEach(() => vi.unstubAllGlobals())

const at = (minute: number) => `2027-01-08T08:0${minute}:00Z`

const chat = {
  serverSessionId: 'server-1',
  messages: [
    { id: 'q1', role: 'user', createdAt: at(1) },
    { id: 'a1', role: 'assistant', createdAt: at(2) },
    { id: 'q2', role: 'user', createdAt: at(5) },
  ],
} as ChatSession

test('tells what a reply changed in the memory, for chats that the server knows', async () => {
  const { listMemoryCardTurnEvents } = memoryCardMembers(
    { requireCloudAuth: () => TEST_AUTH },
    new Map([
      ['cloud', chat],
      ['local', { ...chat, serverSessionId: undefined }],
    ]),
  )
  const events = [0, 3, 6].map((minute) => ({
    id: `e${minute}`,
    action: 'add',
    createdAt: at(minute),
  }))
  const sent = answerFetch([200, { events }])
  expect(await listMemoryCardTurnEvents('local', 'a1')).toEqual([])
  expect(await listMemoryCardTurnEvents('gone', 'a1')).toEqual([])
  expect(await listMemoryCardTurnEvents('cloud', 'gone')).toEqual([])
  expect(await listMemoryCardTurnEvents('cloud', 'a1')).toEqual([events[1]])
  expect(sent.map((request) => request.path)).toEqual([
    '/api/client/memory/events?sessionId=server-1&limit=100',
  ])
})

test('nobody signed out asks anything', async () => {
  const sent = answerFetch()
  const requireCloudAuth = () => {
    throw new Error('Sign in first')
  }
  const members = memoryCardMembers({ requireCloudAuth }, new Map())
  await expect(members.listMemoryCardTurnEvents('local', 'a1')).rejects.toThrow('Sign in first')
  await expect(members.addAboutMeItem({ content: 'Likes tea' })).rejects.toThrow('Sign in first')
  expect(sent).toEqual([])
})
