import { beforeEach, expect, it, vi } from 'vitest'
import type { ChatSession } from '@/foundation/records/chat-records'
import { newChatSession } from '../chats/new-session'
import { openTestOwners, type TestOwners } from '../test-owners'
import { type OrbelHomeChatMembers, orbelHomeChatMembers } from './orbel-home-chats'

let owners: TestOwners
let homes: OrbelHomeChatMembers
const written = vi.fn()

beforeEach(async () => {
  owners = await openTestOwners()
  const { account, chats, details } = owners
  written.mockClear()
  chats.onChange(written)
  homes = orbelHomeChatMembers(account, chats, details, {
    createSession: () => Promise.reject(new Error('not asked for')),
    getSession: async (id) => details.of(chats.require(id)),
  })
})

const hold = (fields: Partial<ChatSession>) => {
  owners.chats.add(newChatSession({ id: 'a', ...fields }))
  written.mockClear()
}

it.each([
  ['wechat-bot', 'wechat-bot'],
  ['IM', 'im'],
  ['a'.repeat(32), 'im'],
])('opens the conversation of channel %s read-only as %s', async (lane, channelLane) => {
  const opened = await homes.openCloudLaneSession(' s1 ', '', lane)
  expect(opened).toMatchObject({
    title: channelLane,
    channelLane,
    cloudChat: true,
    modelId: 'auto',
  })
  expect((await homes.openCloudLaneSession('s1', 'Other', lane)).id).toBe(opened.id)
  expect(written).toHaveBeenCalledTimes(1)
})

it('marks a chat it knows as the task of a mini program', async () => {
  hold({ cloudChat: true, serverSessionId: 's1' })
  expect(await homes.openCloudTaskSession('s1')).toMatchObject({ id: 'a', miniprogTask: true })
  for (const id of ['a.b', 'a'.repeat(81), ' ']) {
    await expect(homes.openCloudTaskSession(id)).rejects.toThrow('Invalid session id.')
  }
})

it('looks for a home chat on the device alone, and writes only news', () => {
  hold({ title: 'Ada', cloudChat: true, llmSessionId: 's1' })
  expect(homes.peekCloudOrbelHomeSync(' ')).toBeNull()
  expect(homes.peekCloudOrbelHomeSync('s2')).toBeNull()
  expect(homes.peekCloudOrbelHomeSync('s1', { title: ' Ada ' })).toMatchObject({ id: 'a' })
  expect(written).not.toHaveBeenCalled()
  expect(homes.peekCloudOrbelHomeSync('s1', { orbelId: 'o' })).toMatchObject({ orbelId: 'o' })
  expect(written).toHaveBeenCalledTimes(1)
})

it('has nothing to mark as read in a local chat', async () => {
  hold({})
  expect(await homes.markCloudSessionRead('a')).toBeNull()
})
