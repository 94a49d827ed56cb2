import { expect, test } from 'vitest'
import { getCloudSession, listCloudArtifacts, listCloudSessions } from '@/api/chat/cloud-sessions'
import { findDeliveryLinks } from '@/vault/workspace/delivery-links'
import { signInTo, startTestServer } from '../test-server'

test('demo chats have the files that they link, and times that put them in one order', async () => {
  const server = await startTestServer()
  const device = await signInTo(server)
  const { sessions } = await listCloudSessions(device)
  expect(sessions.filter(({ hasUnread }) => hasUnread)).toHaveLength(1)
  expect(new Set(sessions.map(({ lastMessageAt }) => lastMessageAt)).size).toBe(sessions.length)
  for (const { id } of sessions) {
    const { messages } = await getCloudSession(device, id)
    const { artifacts } = await listCloudArtifacts(device, id)
    const linked = messages.flatMap(({ content = '' }) => findDeliveryLinks(content))
    expect(linked.map(({ target }) => target.kind === 'path' && target.path)).toEqual(
      artifacts.map(({ path }) => path),
    )
  }
  await server.stop()
})
