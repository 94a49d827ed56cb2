import { expect, test } from 'vitest'
import type { SessionSummary } from '@/client/chats/session-records'
import { ownChats, taskList } from './task-list'

const day = (date: number) => new Date(Date.UTC(2026, 0, date)).toISOString()
const chat = (id: string, updated: number, fields: Partial<SessionSummary> = {}) =>
  ({ id, updatedAt: day(updated), ...fields }) as SessionSummary

const CHATS = [
  chat('old', 1),
  chat('new', 9),
  chat('continued on another device', 2, { lastMessageAt: day(10) }),
  chat('pinned first', 8, { pinnedAt: day(2) }),
  chat('pinned last', 3, { pinnedAt: day(4) }),
  chat('put away', 5, { archivedAt: day(6) }),
  chat('home', 7, { serverSessionId: 'home' }),
  chat('log', 9, { miniprogTask: true }),
  chat('channel', 9, { channelLane: 'wechat' }),
]

test.each([
  [false, ['pinned last', 'pinned first', 'continued on another device', 'new', 'old']],
  [true, ['put away']],
])('archived %s', (archived, ids) => {
  const isHomeChat = ({ serverSessionId }: SessionSummary) => serverSessionId === 'home'
  const tasks = taskList(ownChats(CHATS), { archived, isHomeChat })
  expect(tasks.map(({ id }) => id)).toEqual(ids)
})
