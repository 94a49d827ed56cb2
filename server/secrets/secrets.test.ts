import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { getCloudSession } from '@/api/chat/cloud-sessions'
import { submitCloudTurn } from '@/api/chat/cloud-turns'
import {
  getPasteWarningState,
  postPasteDecision,
  runSecretsOperation,
} from '@/api/secrets/cloud-secrets'
import { postSecretImport, submitSecretRequest } from '@/api/secrets/secret-answers'
import type { CloudSecret } from '@/api/secrets/secret-records'
import { normalizeChatInteractions } from '@/foundation/records/chat-interactions'
import { converse, followTurn } from '../chats/test-device'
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

async function overview(device = phone) {
  const result = await runSecretsOperation(device, { op: 'overview' })
  if (!result.ok) throw new Error(result.error)
  return result.overview
}

const secretsOf = async (device: SignedInDevice) => (await overview(device)).secrets

const namesNow = async () => (await overview()).secrets.map(({ name }) => name)

test('a secret is saved, blotted out in chats, renamed and deleted; its value never comes back', async () => {
  const value = 'hunter2-hunter2'
  const { chatId } = await converse(phone, `My password is ${value}, remember it.`)

  const input = { name: 'mail_password', label: 'Mail', value }
  const created = await runSecretsOperation(phone, { op: 'create', input })
  expect(created).toMatchObject({
    ok: true,
    secret: { name: 'MAIL_PASSWORD', label: 'Mail', origin: { via: 'settings' } },
    maskedMessages: 1,
  })
  const { title, messages } = await getCloudSession(phone, chatId)
  expect(title).toMatch(/^My password is •+$/)
  expect(JSON.stringify([messages, await overview()])).not.toContain(value)

  const { id } = created.ok ? created.secret : { id: '' }
  const change = { name: 'MAIL_PIN', label: '' }
  const changed = await runSecretsOperation(phone, { op: 'update', id, input: change })
  expect(changed).toMatchObject({ ok: true, secret: { name: 'MAIL_PIN' }, maskedMessages: 0 })
  expect(changed).not.toHaveProperty('secret.label')
  expect(await runSecretsOperation(phone, { op: 'delete', id })).toEqual({ ok: true })
  expect(await namesNow()).not.toContain('MAIL_PIN')
})

test('a deleted secret is gone for good, also for the next start of the server', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-secrets-'))
  onTestFinished(() => rmSync(stateFolder, { recursive: true }))
  async function visit<Result>(act: (device: SignedInDevice) => Promise<Result>) {
    const next = await startTestServer({ stateFolder })
    try {
      return await act(await signInTo(next))
    } finally {
      await next.stop()
    }
  }
  const secrets = await visit(secretsOf)
  const [{ id }, ...others] = secrets as [CloudSecret, ...CloudSecret[]]
  await visit((device) => runSecretsOperation(device, { op: 'delete', id }))
  expect(await visit(secretsOf)).toEqual(others)
})

test.each([
  [{ name: 'WEATHER_API_KEY', value: 'x' }, 409, 'SECRET_NAME_TAKEN'],
  [{ name: 'two words', value: 'x' }, 400, undefined],
  [{ name: 'EMPTY', value: ' ' }, 400, undefined],
])('refuses %j', async (input, status, code) => {
  const before = await namesNow()
  const result = await runSecretsOperation(phone, { op: 'create', input })
  expect(result).toMatchObject({ ok: false, status, code })
  expect(await namesNow()).toEqual(before)
})

test('a leak is closed and opened again', async () => {
  const [leak] = (await overview()).leaks
  for (const status of ['rotated', 'open'] as const) {
    const result = await runSecretsOperation(phone, { op: 'leak', id: leak!.id, status })
    expect(result).toMatchObject({ ok: true, leak: { status } })
  }
})

test('paste warnings are counted for all devices, until they are switched off', async () => {
  const tablet = await signInTo(server, { deviceId: 'tablet' })
  await postPasteDecision(phone, { decision: 'cancel' })
  await postPasteDecision(tablet, { decision: 'send', mute: true })
  expect(await getPasteWarningState(phone)).toEqual({ count: 2, muted: true, muteOfferAfter: 3 })
  await runSecretsOperation(phone, { op: 'paste_warning', muted: false })
  expect((await overview()).pasteWarning).toMatchObject({ count: 2, muted: false })
})

/** The card that the agent posts with its reply. */
async function cardOf(text: string) {
  const { chatId } = await converse(phone, text)
  const cardNow = async () => {
    const { messages } = await getCloudSession(phone, chatId)
    return messages.flatMap((message) => normalizeChatInteractions(message.interactions) ?? [])[0]
  }
  return { card: await cardNow(), cardNow, chatId }
}

test('an agent asks for a key, gets its name alone and goes on', async () => {
  const { card, cardNow } = await cardOf('/play secret')
  expect(card).toMatchObject({
    kind: 'secret',
    secret: { name: 'WEATHER_API_KEY', replaces: true },
  })
  expect(await submitSecretRequest(phone, card!.id, 'new-weather-key')).toEqual({
    ok: true,
    name: 'WEATHER_API_KEY',
    maskedMessages: 0,
    turnStarted: true,
  })
  expect(await cardNow()).toMatchObject({ status: 'answered' })
  expect(await submitSecretRequest(phone, card!.id, 'again')).toMatchObject({
    ok: false,
    code: 'SECRET_REQUEST_RESOLVED',
  })
  expect(await submitSecretRequest(phone, 'nobody', 'x')).toMatchObject({
    code: 'SECRET_REQUEST_NOT_FOUND',
  })
})

test('an agent moves a key out of a file, and need not ask again once trusted', async () => {
  const { card } = await cardOf('/play secret file')
  expect(card).toMatchObject({ kind: 'secret-import', secretImport: { path: 'keys/weather.txt' } })
  expect(await postSecretImport(phone, card!.id, 'always')).toMatchObject({
    ok: true,
    deletedSource: true,
    trust: 'always',
  })
  expect((await overview()).importAutoApprove).toBe(true)
  expect((await cardOf('/play secret file')).card).toBeUndefined()

  // Whoever speaks to the agent could put their own in the place of what the user has typed.
  const weather = (await secretsOf(phone)).find(({ name }) => name === 'WEATHER_API_KEY')
  const input = { value: 'typed-by-the-user' }
  await runSecretsOperation(phone, { op: 'update', id: weather!.id, input })
  expect((await cardOf('/play secret file')).card).toMatchObject({
    secretImport: { replaces: true },
  })
  const off = await runSecretsOperation(phone, { op: 'import_auto', autoApprove: false })
  expect(off).toEqual({ ok: true, autoApprove: false })
})

test.each([
  ['/play secret', (id: string) => submitSecretRequest(phone, id, 'from-the-card')],
  ['/play secret file', (id: string) => postSecretImport(phone, id)],
])('a card of %s says so before it replaces what was saved after it', async (text, answer) => {
  const [weather] = (await secretsOf(phone)).filter(({ name }) => name === 'WEATHER_API_KEY')
  await runSecretsOperation(phone, { op: 'delete', id: weather!.id })
  const { card } = await cardOf(text)
  const input = { name: 'WEATHER_API_KEY', value: 'typed-by-the-user' }
  await runSecretsOperation(phone, { op: 'create', input })
  expect(await answer(card!.id)).toMatchObject({
    status: 409,
    error: expect.stringContaining('replaces'),
  })
  expect((await secretsOf(phone)).at(-1)).toMatchObject({ origin: { via: 'settings' } })
  expect(await answer(card!.id)).toMatchObject({ ok: true })
})

test('trust in a single chat shows in the settings, and is taken back there', async () => {
  const { card, chatId } = await cardOf('/play secret file')
  await postSecretImport(phone, card!.id, 'session')
  const cardsThere = async () => {
    const { turnId } = await submitCloudTurn(phone, chatId, '/play secret file')
    await followTurn(phone, turnId)
    const { messages } = await getCloudSession(phone, chatId)
    return messages.flatMap(({ interactions }) => interactions ?? []).length
  }
  expect(await cardsThere()).toBe(1)
  expect((await overview()).importAutoApprove).toBe(true)
  await runSecretsOperation(phone, { op: 'import_auto', autoApprove: false })
  expect((await overview()).importAutoApprove).toBe(false)
  expect(await cardsThere()).toBe(2)
})
