import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { getCloudSession, listCloudSessions } from '@/api/chat/cloud-sessions'
import { importShareMessages } from '@/api/shares/share-import'
import {
  canForkShare,
  fetchShare,
  isShareUnderReviewError,
  postShareFork,
} from '@/api/shares/shares'
import { isWrittenByUser } from '@/foundation/records/chat-interactions'
import { keepImages } from '../chats/message-images'
import { answerError } from '../core/api-error'
import { createCore } from '../core/create-core'
import { signInTo, startTestServer } from '../test-server'
import { ShareStore } from './share-store'
import { registerShares } from './shares-area'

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
  // Devices show a reply where it ended: the copies belong before all that is written now.
  const ends = messages.filter(({ role }) => role === 'assistant')
  expect(ends.map(({ finishTime }) => finishTime)).toEqual(ends.map(({ createdAt }) => createdAt))
  // What a stranger wrote there must not count as the reader's own words.
  expect(messages.some(isWrittenByUser)).toBe(false)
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

test('a share opens its own pictures, and no other file of its owner', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-shares-'))
  const settings = { port: 0, stateFolder, demoPassword: '', modelPace: 0, faults: false }
  const core = createCore({ ...settings, pages: 'none' })
  onTestFinished(() => {
    core.state.close()
    rmSync(stateFolder, { recursive: true })
  })
  core.open.onError(answerError)
  registerShares(core)
  const { id } = await core.accounts.create({ username: 'ann', password: 'long enough' })
  const shares = new ShareStore(core)

  /** A shared chat with a picture in its message, and one that a tool has made. */
  function share(token: string): string[] {
    const chat = core.chats.create(id, { title: token })
    const [sent, made] = keepImages(chat, [{ base64: 'AAAA' }, { base64: 'BBBB' }], core.media)
    core.chats.add(chat, {
      role: 'user',
      content: 'Look',
      images: [sent!],
      toolExecutions: [
        { id: 't', toolName: 'draw', status: 'success', images: [made!], result: 'A note' },
      ],
    })
    const [message] = shares.add(chat, { token }).messages
    expect(message?.toolExecutions?.[0]).not.toHaveProperty('result')
    const shown = [message?.images?.[0], message?.toolExecutions?.[0]?.images?.[0]]
    return [...shown, sent, made].map((image) => image?.ref ?? '')
  }

  const [sent, made, original] = share('mine')
  const [elsewhere] = share('another')
  const diary = 'orbel://private/v1/avatar/1'
  core.media.put(id, diary, { bytes: new Uint8Array([1]), mimeType: 'image/png' })
  const statuses = []
  for (const ref of [sent, made, original, elsewhere, diary]) {
    const answer = await core.open.request('http://localhost/api/shares/mine/media/resolve', {
      method: 'POST',
      body: JSON.stringify({ ref }),
    })
    statuses.push(answer.status)
  }
  expect(statuses).toEqual([200, 200, 404, 404, 404])
})
