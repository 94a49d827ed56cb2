/*
 * Tests the session projections against a stub client that has just the members they use. The
 * cases cover the bootstrap list, the cloud-only parts of a detail, the change reports of cloud
 * activity and the lookup of a server chat.
 */
import { expect, it } from 'vitest'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { newChatSession } from './new-session'
import { sessionProjectionMembers } from './session-projections'

/**
 * Each call makes its own maps, so activity remembered in one test cannot reach another.
 */
function membersFor(...sessions: ChatSession[]) {
  return sessionProjectionMembers({
    cloudWorkspaceMirror: {
      // An empty list is still truthy, so a cloud detail shows `workspaceArtifacts` as [] instead
      // of leaving it out.
      getItems: () => [],
      getSnapshots: () => [{ ref: 'r', path: 'p' }],
    } as unknown as MobileClient['cloudWorkspaceMirror'],
    // With no models, the default model id must fall back to an empty string.
    getAvailableModels: () => [],
    _activeTurnSessionIds: new Set(['a']),
    _cloudAgentActivity: new Map(),
    _hydrateSessions: async () => {},
    _requireCloudAuth: () => ({ webUrl: '', accessToken: '', deviceId: '' }),
    _sessions: new Map(sessions.map((session) => [session.id, session])),
  })
}

const [early, late] = ['2026-01-01T00:00:00.000Z', '2026-01-02T00:00:00.000Z']

it('lists each chat with what its row needs', async () => {
  // The blank workspace fields make the projection derive both from the id 'a'.
  const local = newChatSession({ id: 'a', workspaceId: '', workingDirectory: '' })
  // The server's time is a day later than the only message, so the row must show `late`.
  const cloud = newChatSession({
    ...{ id: 'b', cloudChat: true, orbelId: 'o', serverLastMessageAt: late, hasUnread: true },
    messages: [{ id: 'm', role: 'user', content: 'Hi', createdAt: early }],
  })
  const bootstrap = await membersFor(local, cloud).getAgentBootstrap()
  expect(bootstrap).toMatchObject({
    defaultMainModelId: '',
    activeChatSessionIds: ['a'],
    sessions: [
      { id: 'a', modelId: '', workspaceId: 'a', workingDirectory: 'workspace/sessions/a' },
      { id: 'b', modelId: 'auto', orbelId: 'o', hasUnread: true, messageCount: 1 },
    ],
  })
  // The local chat has neither messages nor a server time, hence undefined.
  expect(bootstrap.sessions.map((summary) => summary.lastMessageAt)).toEqual([undefined, late])
})

it('shows the parts of a cloud chat only where there is one', () => {
  const cursor = { revision: 1, firstOrdinal: 5, hasOlder: true, rowFormat: 2 } as const
  const local = newChatSession({ freeChatCuts: [] })
  const cloud = newChatSession({ cloudChat: true, cloudTranscript: cursor })
  const client = membersFor(local, cloud)
  // The stub offers artifacts for any id, so their absence here comes from the check on the
  // record.
  expect(client._toSessionDetail(local)).not.toHaveProperty('workspaceArtifacts')
  expect(client._toSessionDetail(local).freeChatCuts).toBeUndefined()

  expect(client._rememberCloudActivity(cloud.id, { state: 'idle' })).toBe(true)
  // A new object with equal content is no change.
  expect(client._rememberCloudActivity(cloud.id, { state: 'idle' })).toBe(false)
  expect(client._toSessionDetail(cloud)).toMatchObject({
    workspaceArtifacts: [],
    workspaceSnapshots: [{ path: 'p' }],
    cloudAgentActivity: { state: 'idle' },
    hasOlderMessages: true,
  })
  expect(client._rememberCloudActivity(cloud.id, null)).toBe(true)
  // Leaving the activity out equals null, and it was already cleared.
  expect(client._rememberCloudActivity(cloud.id)).toBe(false)
})

it('finds the server chat of a cloud chat only', () => {
  // An `llmSessionId` alone must not make a local chat pass as a cloud chat.
  const local = newChatSession({ id: 'local', llmSessionId: 'title-only' })
  const cloud = newChatSession({ id: 'cloud', cloudChat: true, llmSessionId: ' s1 ' })
  const client = membersFor(local, cloud)
  expect(client._requireCloudSessionRemote('cloud').serverSessionId).toBe('s1')
  for (const id of ['local', 'unknown']) {
    expect(() => client._requireCloudSessionRemote(id)).toThrow('only available in cloud chats')
  }
})
