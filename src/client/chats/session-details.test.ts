/*
 * Checks what the screens get to know of chats: the rows of the list, the details of one chat, the
 * server chat behind it, and when the list's listeners are told. Each test puts hand-made records
 * into test owners and reads them back through the members that the screens use.
 */
import { expect, it } from 'vitest'
import { sessionListMembers } from '../chat-actions/session-list'
import { requireRemote } from '../cloud-chat/remote-chat'
import { openTestOwners } from '../test-owners'
import { newChatSession } from './new-session'

const [early, late] = ['2026-01-01T00:00:00.000Z', '2026-01-02T00:00:00.000Z']

it('lists each chat with what its row needs', async () => {
  // The given fields are spread over the defaults of newChatSession, so these two stay empty in
  // the record, and the row has to fall back to the chat's id and the folder made from it.
  const local = newChatSession({ id: 'a', workspaceId: '', workingDirectory: '' })
  // The device holds one message and the server counts 9, so the row says 9, the larger of the
  // two.
  const cloud = newChatSession({
    ...{ id: 'b', cloudChat: true, orbelId: 'o', serverLastMessageAt: late, hasUnread: true },
    messages: [{ id: 'm', role: 'user', content: 'Hi', createdAt: early }],
    serverMessageCount: 9,
  })
  const owners = await openTestOwners(local, cloud)
  owners.turns.enterCloud('a')
  const list = sessionListMembers(owners)
  const bootstrap = await list.getAgentBootstrap()
  expect(bootstrap).toMatchObject({
    defaultMainModelId: '',
    activeChatSessionIds: ['a'],
    sessions: [
      { id: 'a', modelId: '', workspaceId: 'a', workingDirectory: 'workspace/sessions/a' },
      { id: 'b', modelId: 'auto', orbelId: 'o', hasUnread: true, messageCount: 9 },
    ],
  })
  // The first chat has neither messages nor a time from the server. The second has both, and the
  // later one wins.
  expect(bootstrap.sessions.map((summary) => summary.lastMessageAt)).toEqual([undefined, late])
})

it('shows the parts of a cloud chat only where there is one', async () => {
  const cursor = { revision: 1, firstOrdinal: 5, hasOlder: true, rowFormat: 2 } as const
  const local = newChatSession({ freeChatCuts: [] })
  const cloud = newChatSession({ cloudChat: true, cloudTranscript: cursor })
  const { details } = await openTestOwners(local, cloud)
  expect(details.of(local)).not.toHaveProperty('workspaceArtifacts')
  // An empty list of cuts is given as undefined, like no list at all.
  expect(details.of(local).freeChatCuts).toBeUndefined()

  expect(details.recordActivity(cloud.id, { state: 'idle' })).toBe(true)
  // The same activity again is no change, though it is another object: contents are compared.
  expect(details.recordActivity(cloud.id, { state: 'idle' })).toBe(false)
  expect(details.of(cloud)).toMatchObject({
    workspaceArtifacts: [],
    workspaceSnapshots: [{ path: 'p' }],
    cloudAgentActivity: { state: 'idle' },
    hasOlderMessages: true,
  })
  // Null takes the known activity away; leaving it out afterwards means the same, so nothing
  // changes.
  expect(details.recordActivity(cloud.id, null)).toBe(true)
  expect(details.recordActivity(cloud.id)).toBe(false)
})

it('finds the server chat of a cloud chat only', async () => {
  // An llmSessionId alone does not make a cloud chat. In the cloud chat, the spaces around its id
  // are cut off.
  const local = newChatSession({ id: 'local', llmSessionId: 'title-only' })
  const cloud = newChatSession({ id: 'cloud', cloudChat: true, llmSessionId: ' s1 ' })
  const { account, chats } = await openTestOwners(local, cloud)
  expect(requireRemote(account, chats, 'cloud').serverSessionId).toBe('s1')
  for (const id of ['local', 'unknown']) {
    expect(() => requireRemote(account, chats, id)).toThrow('only available in cloud chats')
  }
})

it('tells the lists once of a burst of changes, and again when a reply has ended', async () => {
  const owners = await openTestOwners()
  const { sessionList } = sessionListMembers(owners)
  const told: unknown[] = []
  sessionList.subscribe(() => told.push(sessionList.get().sessions?.map(({ title }) => title)))
  for (const title of ['a', 'b']) owners.chats.add(newChatSession({ id: title, title }))
  owners.chats.change(owners.chats.require('a'), { title: 'c' })
  // The list's listeners are told in a microtask, after the two additions and the change of title,
  // so one call already sees all three.
  await Promise.resolve()
  expect(told).toEqual([['c', 'b']])

  // What streams in is told to nobody but the listeners of the stream.
  owners.chats.require('a').title = 'd'
  // The title was set on the record itself, past the chat book. Only the end of the reply makes
  // the list tell its listeners, and it then reads the title afresh.
  owners.turns.tell({ type: 'done', sessionId: 'a', messageId: 'm' })
  await Promise.resolve()
  expect(told).toEqual([
    ['c', 'b'],
    ['d', 'b'],
  ])
})
