import { beforeEach, expect, test } from 'vitest'
import { deleteCloudSession, getCloudSession } from '@/api/chat/cloud-sessions'
import { submitCloudTurn } from '@/api/chat/cloud-turns'
import { fetchButlerSettings, patchButlerSettings } from '@/api/orbels/butler-settings'
import { fetchCloudButler, postEnsureCloudButler } from '@/api/orbels/cloud-butler'
import { postCloudOrbelAvatar, removeCloudOrbelAvatar } from '@/api/orbels/cloud-orbel-avatar'
import {
  fetchCloudOrbelDetails,
  postCloudOrbelNap,
  saveCloudOrbelSoul,
} from '@/api/orbels/cloud-orbel-mind'
import {
  fetchAllCloudOrbels,
  fetchArchivedCloudOrbels,
  fetchCloudOrbel,
  fetchCloudOrbelCatalog,
  patchCloudOrbel,
  postCloudOrbel,
  postCloudOrbelArchive,
  removeCloudOrbel,
} from '@/api/orbels/cloud-orbels'
import { followTurn } from '../chats/test-device'
import type { OrbelServer } from '../orbel-server'
import { type SignedInDevice, signInTo, startTestServer } from '../test-server'

let server: OrbelServer
let phone: SignedInDevice
// Each try of a test begins with a new server: what the last one has left there would fail it.
beforeEach(async () => {
  server = await startTestServer()
  phone = await signInTo(server)
  return server.stop
})

const namesOf = (orbels: { name: string }[]) => orbels.map(({ name }) => name)

async function summon(name: string) {
  const { avatars, soulTemplates, styleDimensions } = await fetchCloudOrbelCatalog(phone)
  return postCloudOrbel(phone, {
    name,
    avatarId: avatars[1]!.id,
    soul: soulTemplates[0]!.body.en,
    soulTemplateId: soulTemplates[0]!.id,
    styleTraits: styleDimensions.map(({ id }) => ({ dimensionId: id, value: 50 })),
    previewGreeting: `Hi, I'm ${name}.`,
    locale: 'en',
  })
}

test('an orbel is made from the catalog and greets in its home', async () => {
  const { orbel, homeSessionId } = await summon('Theo')
  expect(namesOf(await fetchAllCloudOrbels(phone))).toContain('Theo')
  expect(await getCloudSession(phone, homeSessionId)).toMatchObject({
    title: 'Theo',
    orbelId: orbel.id,
    messages: [{ role: 'assistant', content: "Hi, I'm Theo." }],
  })
  await expect(
    postCloudOrbel(phone, { name: 'Nobody', avatarId: 'unknown', soul: 'x' }),
  ).rejects.toThrow('INVALID_AVATAR_ID')
})

test('name, soul and picture change, the picture back again', async () => {
  const { orbel, homeSessionId } = await summon('Lin')
  const avatarId = 'fig1-circle-blue-none-dot-smile-crown'
  const changed = await patchCloudOrbel(phone, orbel.id, { name: 'Lin Two', avatarId })
  expect(changed).toMatchObject({ name: 'Lin Two', avatarId, kind: 'user' })
  expect((await getCloudSession(phone, homeSessionId)).title).toBe('Lin Two')

  await saveCloudOrbelSoul(phone, orbel.id, 'You whisper.', 'en')
  expect(await fetchCloudOrbelDetails(phone, orbel.id)).toMatchObject({ soul: 'You whisper.' })

  const bytes = new TextEncoder().encode('picture')
  const avatar = await postCloudOrbelAvatar(phone, orbel.id, { bytes, mimeType: 'image/webp' })
  expect((await fetchCloudOrbel(phone, orbel.id)).display).toMatchObject({
    mode: 'custom',
    ref: avatar.ref,
  })
  const restored = await removeCloudOrbelAvatar(phone, orbel.id)
  expect(restored.display).toMatchObject({ mode: 'builtin', avatarId, ref: null })
})

test('an orbel can do what its skills allow', async () => {
  const { orbel, homeSessionId } = await summon('Max')
  const answerTo = async (text: string) => {
    const { turnId } = await submitCloudTurn(phone, homeSessionId, text)
    return (await followTurn(phone, turnId)).at(-1)
  }
  const answer = (text: string) => ({ content: expect.stringContaining(text) })
  expect(await answerTo('/play job')).toMatchObject(answer('Background tasks need'))
  await patchCloudOrbel(phone, orbel.id, { skillIds: ['tasks'] })
  expect(await answerTo('/play job')).toMatchObject(answer('The task runs in the background'))
})

test('an archived orbel leaves the list, a deleted one leaves nothing', async () => {
  const { orbel, homeSessionId } = await summon('Old')
  expect(await postCloudOrbelArchive(phone, orbel.id)).toMatchObject({ homeSessionId })
  expect(namesOf(await fetchAllCloudOrbels(phone))).not.toContain('Old')
  expect(namesOf(await fetchArchivedCloudOrbels(phone))).toEqual(['Old'])

  expect(await removeCloudOrbel(phone, orbel.id)).toMatchObject({
    homeSessionId,
    sessionsDeleted: 1,
  })
  expect(await fetchArchivedCloudOrbels(phone)).toEqual([])
  await expect(getCloudSession(phone, homeSessionId)).rejects.toMatchObject({ status: 404 })
  await expect(fetchCloudOrbel(phone, orbel.id)).rejects.toMatchObject({ status: 404 })
})

test('each account gets one butler, whose home survives its deletion', async () => {
  const other = await signInTo(server, { username: 'local', deviceId: 'other' })
  expect(await fetchCloudButler(other)).toBeNull()
  expect(await fetchButlerSettings(other)).toBeNull()
  const { orbel, homeSessionId, created } = await postEnsureCloudButler(other, { locale: 'en' })
  expect([orbel.kind, created]).toEqual(['butler', true])
  expect(await postEnsureCloudButler(other)).toMatchObject({ homeSessionId, created: false })

  await deleteCloudSession(other, homeSessionId)
  const found = await fetchCloudButler(other)
  expect(await getCloudSession(other, found!.homeSessionId)).toMatchObject({ messages: [] })
  const renamed = await patchCloudOrbel(other, orbel.id, { name: 'Mine', dreamingEnabled: false })
  expect(renamed).toMatchObject({ name: 'Orbel', dreamingEnabled: false })
  await expect(removeCloudOrbel(other, orbel.id)).rejects.toMatchObject({ status: 403 })
})

test('the butler observes as much as it may', async () => {
  await patchButlerSettings(phone, { inspectDevices: false })
  expect(await fetchButlerSettings(phone)).toMatchObject({
    settings: { observeLevel: 'light', inspectDevices: false, observeTasks: true },
    limits: { deviceInspection: { enabled: false } },
  })
  const wrong = patchButlerSettings(phone, { observeLevel: 'total' as 'deep' })
  await expect(wrong).rejects.toMatchObject({ status: 400 })
})

test('there is nothing to merge in a memory that is empty', async () => {
  const { orbel } = await summon('Blank')
  expect(await postCloudOrbelNap(phone, orbel.id, { force: true })).toEqual({
    started: false,
    reason: 'nothing-to-merge',
  })
})
