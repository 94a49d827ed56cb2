import { afterAll, beforeAll, expect, test } from 'vitest'
import { deleteCloudSession } from '@/api/chat/cloud-sessions'
import { resolveMediaUrl } from '@/api/media/media-resolver'
import { isMediaRefUncacheable } from '@/api/media/media-url-cache'
import { fetchOwnAvatar, postOwnAvatar } from '@/api/media/own-avatar'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { converse } from '../chats/test-device'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const phone = await signInTo(server)
beforeAll(async () => {
  setHost(createMemoryHost())
})
afterAll(() => server.stop())

const picture = new TextEncoder().encode('a small picture')

test('an uploaded avatar shows to whoever has its link, in parts too', async () => {
  const upload = await postOwnAvatar(phone, { bytes: picture, mimeType: 'image/png' })
  expect(upload).toMatchObject({ ok: true, avatar: { generation: 1, mimeType: 'image/png' } })
  expect(await fetchOwnAvatar(phone)).toEqual(upload)

  const ref = upload.ok ? upload.avatar.ref! : ''
  const url = await resolveMediaUrl(ref, phone)
  const response = await fetch(url)
  expect(response.headers.get('content-type')).toBe('image/png')
  expect(await response.text()).toBe('a small picture')
  const part = await fetch(url, { headers: { range: 'bytes=2-6' } })
  expect([part.status, await part.text()]).toEqual([206, 'small'])

  expect((await fetch(url.replace(/signature=./, 'signature=x'))).status).toBe(404)
  const stranger = await signInTo(server, { username: 'local', deviceId: 'other' })
  const foreign = resolveMediaUrl(ref, stranger, { cacheKey: 'stranger' })
  await expect(foreign).rejects.toThrow('There is no such file')
})

test('a link opens no other file of its owner, and no longer than it says', async () => {
  const { events } = await converse(phone, '/play artifact')
  const [diary = ''] = events.flatMap((event) =>
    event.type === 'artifact-upsert' ? event.artifact.ref : [],
  )
  const upload = await postOwnAvatar(phone, { bytes: picture })
  const url = await resolveMediaUrl((upload.ok && upload.avatar.ref) || '', phone)
  expect((await fetch(url)).status).toBe(200)
  for (const [name, value] of [
    ['ref', diary],
    ['until', '2999-01-01T00:00:00.000Z'],
  ] as const) {
    const changed = new URL(url)
    changed.searchParams.set(name, value)
    expect((await fetch(changed)).status).toBe(404)
  }
})

test('a new avatar takes the place of the old one', async () => {
  const first = await postOwnAvatar(phone, { bytes: picture })
  const second = await postOwnAvatar(phone, { bytes: picture })
  expect(second).toMatchObject({ ok: true })
  const ref = first.ok ? first.avatar.ref! : ''
  await expect(resolveMediaUrl(ref, phone)).rejects.toThrow('There is no such file')
})

test.each([
  [{ bytes: picture, mimeType: 'image/gif' }, 'INVALID_MIME'],
  [{ bytes: new Uint8Array() }, 'EMPTY_FILE'],
])('refuses %j', async (file, code) => {
  expect(await postOwnAvatar(phone, file)).toMatchObject({ ok: false, status: 400, code })
})

test('a file that the agent may write anew is not kept', async () => {
  const { chatId, events } = await converse(phone, '/play artifact')
  const [ref = ''] = events.flatMap((event) =>
    event.type === 'artifact-upsert' ? event.artifact.ref : [],
  )
  const response = await fetch(await resolveMediaUrl(ref, phone))
  expect(await response.text()).toContain('# Trip report')
  expect(response.headers.get('cache-control')).toBe('no-store')
  // What an agent has written must not act as this site when it is opened by itself.
  expect(response.headers.get('content-security-policy')).toBe('sandbox')
  expect(isMediaRefUncacheable(ref)).toBe(true)

  // It goes with its chat.
  await deleteCloudSession(phone, chatId)
  await expect(resolveMediaUrl(ref, phone)).rejects.toThrow('There is no such file')
})
