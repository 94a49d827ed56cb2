import { expect, test, vi } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import { sessionRewindMembers } from './session-rewind'

const user = (id: string): ChatMessage => ({ id, role: 'user', content: id, createdAt: '' })
const reply = (id: string): ChatMessage => ({ id, role: 'assistant', content: '', createdAt: '' })

async function hold(fields: Partial<ChatSession>) {
  const chat = newChatSession({ id: 'chat', ...fields })
  const owners = await openTestOwners(chat)
  const log = { record: vi.fn(async () => {}) }
  return { ...owners, chat, log, rewind: sessionRewindMembers({ ...owners, log }) }
}

test('editing removes the message and all that follows, but never under a running reply', async () => {
  const messages = [user('a'), reply('r'), user('b'), reply('r2'), user('c')]
  const { turns, log, rewind } = await hold({ messages })
  turns.enterCloud('chat')
  await expect(rewind.rewindSession('chat', 'b')).rejects.toThrow('Wait for the active response')
  turns.leaveCloud('chat')
  expect(await rewind.truncateSessionLocal('chat', 'r')).toEqual({
    removedMessageCount: 0,
  })
  expect(await rewind.truncateSessionLocal('chat', 'b')).toEqual({
    removedMessageCount: 3,
  })
  expect((await rewind.rewindSession('chat', 'a')).messages).toEqual([])
  expect(log.record).toHaveBeenCalledTimes(2)
})

test('a reply to an earlier message outlives the edit of one that was written meanwhile', async () => {
  const answer = (id: string, ...to: string[]) => ({ ...reply(id), replyToMessageIds: to })
  const replies = [answer('r', 'a'), answer('both', 'a', 'b'), answer('r2', 'b')]
  const messages = [user('a'), user('b'), ...replies]
  const { chat, rewind } = await hold({ messages })
  expect(await rewind.truncateSessionLocal('chat', 'b')).toEqual({ removedMessageCount: 2 })
  expect(chat.messages.map(({ id }) => id)).toEqual(['a', 'r', 'both'])
})

test('a cloud chat is rewound on the server, and loaded when the answer lacks it', async () => {
  const cloud = { cloudChat: true, serverSessionId: 's1', messages: [user('a')] }
  const { chat, sync, rewind } = await hold(cloud)
  const window = { firstOrdinal: 0, hasOlder: false }
  answerFetch(
    [200, { removedMessageCount: 1 }],
    [200, { id: 's1', messages: [], revision: 3, window }],
    [409, { error: 'Busy' }],
  )
  await rewind.rewindSession('chat', 'a')
  expect(sync.apply).toHaveBeenCalledWith(
    'chat',
    expect.objectContaining({ detail: expect.objectContaining({ revision: 3 }) }),
  )
  await expect(rewind.rewindSession('chat', 'a')).rejects.toThrow('Busy')
  expect(chat.messages).toHaveLength(1)
})
