import { afterAll, expect, test } from 'vitest'
import { getCloudSession, listCloudSessions } from '@/api/chat/cloud-sessions'
import { importShareMessages } from '@/api/shares/share-import'
import {
  canForkShare,
  fetchShare,
  isShareUnderReviewError,
  postShareFork,
} from '@/api/shares/shares'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const phone = await signInTo(server)
afterAll(() => server.stop())

const TOKEN = 'bread-without-kneading'

test('a shared conversation goes on as a chat of the reader’s own', async () => {
  const share = await fetchShare(server.url, TOKEN, phone)
  expect(canForkShare(share)).toBe(true)
  const { sessionId } = await postShareFork(phone, TOKEN)
  const { sessions } = await listCloudSessions(phone)
  expect(sessions.map(({ id }) => id)).toContain(sessionId)
  const { title, messages } = await getCloudSession(phone, sessionId)
  expect(title).toBe(share.title)
  expect(messages.map(({ content }) => content)).toEqual(
    share.messages.map(({ content }) => content),
  )
})

test('anybody with the link may read and copy it', async () => {
  const share = await fetchShare(server.url, TOKEN)
  const copies = await importShareMessages(server.url, TOKEN, share)
  expect(copies.map(({ role }) => role)).toEqual(['user', 'assistant'])
})

test('what may not be continued is refused', async () => {
  const readOnly = await fetchShare(server.url, 'bread-read-only', phone)
  expect(canForkShare(readOnly)).toBe(false)
  await expect(postShareFork(phone, 'bread-read-only')).rejects.toMatchObject({ status: 403 })

  const owner = await signInTo(server, { username: 'local', deviceId: 'owner' })
  expect(await fetchShare(server.url, TOKEN, owner)).toMatchObject({
    isOwner: true,
    canFork: false,
  })
  await expect(postShareFork(owner, TOKEN)).rejects.toMatchObject({ status: 403 })

  await expect(fetchShare(server.url, 'no-such-share')).rejects.toMatchObject({ status: 404 })
  const hidden = fetchShare(server.url, 'bread-under-review').catch((error: unknown) => error)
  expect(isShareUnderReviewError(await hidden)).toBe(true)
})
