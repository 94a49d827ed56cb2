/*
 * Checks how chats known by a server id are opened, found and marked, with a map as the only
 * store. The client's createSession and _requireCloudAuth fail when called, so a test that passes
 * through them breaks. The count of persist calls shows whether a lookup wrote anything.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { newChatSession } from './new-session'
import { type OrbelHomeChatMembers, orbelHomeChatMembers } from './orbel-home-chats'
import type { SessionDetail } from './session-records'

const sessions = new Map<string, ChatSession>()
const persist = vi.fn(() => true)
let chats: OrbelHomeChatMembers

beforeEach(() => {
  sessions.clear()
  persist.mockClear()
  // A shallow copy is enough here, since the tests compare only plain fields.
  const detailOf = (session: ChatSession) => ({ ...session }) as unknown as SessionDetail
  const client: Parameters<typeof orbelHomeChatMembers>[0] = {
    createSession: () => Promise.reject(new Error('not asked for')),
    getSession: async (id) => detailOf(sessions.get(id)!),
    _hydrateSessions: async () => {},
    _isCloudSessionRecord: (session) => session?.cloudChat === true,
    _notifySessionUpdated: () => {},
    _notifySessionsListChanged: () => {},
    _persistSessions: persist,
    _requireCloudAuth: () => {
      throw new Error('the server is not needed')
    },
    _sessions: sessions as MobileClient['_sessions'],
    _toSessionDetail: detailOf,
  }
  chats = orbelHomeChatMembers(client)
})

it.each([
  ['wechat-bot', 'wechat-bot'],
  ['IM', 'im'],
  ['a'.repeat(32), 'im'],
])('opens the conversation of channel %s read-only as %s', async (lane, channelLane) => {
  // The id is trimmed, and the empty title gives way to the lane's name. Of the three lanes only
  // wechat-bot keeps its own; IM and the string of 32 letters become im.
  const opened = await chats.openCloudLaneSession(' s1 ', '', lane)
  expect(opened).toMatchObject({
    title: channelLane,
    channelLane,
    cloudChat: true,
    modelId: 'auto',
  })
  // The second call must find the record of the first, so the id is the same and nothing more is
  // written.
  expect((await chats.openCloudLaneSession('s1', 'Other', lane)).id).toBe(opened.id)
  expect(persist).toHaveBeenCalledTimes(1)
})

it('marks a chat it knows as the task of a mini program', async () => {
  sessions.set('a', newChatSession({ id: 'a', cloudChat: true, serverSessionId: 's1' }))
  expect(await chats.openCloudTaskSession('s1')).toMatchObject({ id: 'a', miniprogTask: true })
  // A dot, 81 characters and a blank id are each refused.
  for (const id of ['a.b', 'a'.repeat(81), ' ']) {
    await expect(chats.openCloudTaskSession(id)).rejects.toThrow('Invalid session id.')
  }
})

it('looks for a home chat on the device alone, and writes only news', () => {
  sessions.set('a', newChatSession({ id: 'a', title: 'Ada', cloudChat: true, llmSessionId: 's1' }))
  expect(chats.peekCloudOrbelHomeSync(' ')).toBeNull()
  expect(chats.peekCloudOrbelHomeSync('s2')).toBeNull()
  // Trimmed, the title equals the stored one, so this is no news and nothing is written. The new
  // orbelId below is, and causes the one write.
  expect(chats.peekCloudOrbelHomeSync('s1', { title: ' Ada ' })).toMatchObject({ id: 'a' })
  expect(persist).not.toHaveBeenCalled()
  expect(chats.peekCloudOrbelHomeSync('s1', { orbelId: 'o' })).toMatchObject({ orbelId: 'o' })
  expect(persist).toHaveBeenCalledTimes(1)
})

it('has nothing to mark as read in a local chat', async () => {
  sessions.set('a', newChatSession({ id: 'a' }))
  expect(await chats.markCloudSessionRead('a')).toBeNull()
})
