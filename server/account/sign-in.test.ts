import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isRecord } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { PendingWrites } from '../core/state/pending-writes'
import type { OrbelServer } from '../orbel-server'
import { signInTo, startTestServer } from '../test-server'

/** One for each try of a test: accounts and numbers that it makes known are taken from then on. */
let server: OrbelServer
beforeEach(async () => {
  server = await startTestServer()
})
afterEach(async () => {
  vi.restoreAllMocks()
  await server.stop()
})

async function post(path: string, body: object, headers = {}) {
  const response = await fetch(server.url + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify({ deviceId: 'd1', ...body }),
  })
  const data = await response.json()
  return { status: response.status, ...(isRecord(data) && data) }
}

/** What the server prints instead of sending it, such as a code. */
async function printed(pattern: RegExp, action: () => Promise<unknown>): Promise<string> {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  await action()
  return pattern.exec(log.mock.calls.flat().join('\n'))?.[0] ?? ''
}

test('a sign-in tells where to go on, and the account refreshes with the same members', async () => {
  const login = { username: 'DEMO@orbel.test', password: 'demo-password' }
  const answer = await post('/api/client/login', login)
  expect(answer).toMatchObject({
    status: 200,
    mode: 'proxy',
    webUrl: server.url,
    litellmUrl: `${server.url}/api/llm/v1`,
    user: { username: 'demo', credits: { total: 600 } },
    availableModels: [{ name: 'online:auto' }, { name: 'online:orbel-script' }],
  })
  const { send } = await signInTo(server)
  const { data } = await send('GET', '/api/client/me')
  expect(data).toMatchObject({ credit: { total: 600 }, globalSettings: { chatMaxImages: 6 } })
})

test('a wrong password is refused in the language of the app', async () => {
  const login = { username: 'demo', password: 'guess' }
  const answer = await post('/api/client/login', login, { 'accept-language': 'zh-CN' })
  expect(answer).toMatchObject({ status: 401, error: '用户名或密码错误' })
})

test('a new phone account signs in with a code; each code opens once and not for long', async () => {
  const phone = '13912345678'
  const unknown = await post('/api/auth/sms/send', { phone, purpose: 'login' })
  expect(unknown).toMatchObject({ status: 400, code: 'PHONE_NOT_REGISTERED' })

  const ask = (purpose: string) => () => post('/api/auth/sms/send', { phone, purpose })
  const code = await printed(/\d{6}$/, ask('register'))
  expect(await ask('register')()).toMatchObject({ status: 429 })
  const account = { phone, username: 'mei', password: 'long enough' }
  expect(await post('/api/auth/register/phone', { ...account, code: '000' })).toMatchObject({
    status: 400,
  })
  const taken = { ...account, username: 'demo', code }
  expect(await post('/api/auth/register/phone', taken)).toMatchObject({ status: 409 })
  expect(await post('/api/auth/register/phone', { ...account, code })).toMatchObject({
    status: 200,
  })

  const login = { phone, code: await printed(/\d{6}$/, ask('login')) }
  expect(await post('/api/client/login/sms', login)).toMatchObject({ user: { username: 'mei' } })
  expect(await post('/api/client/login/sms', login)).toMatchObject({ status: 400 })
})

test('nobody can guess a code for long', async () => {
  const phone = '13800138000'
  const ask = () => post('/api/auth/sms/send', { phone, purpose: 'login' })
  const code = await printed(/\d{6}$/, ask)
  const wrong = code === '000000' ? '111111' : '000000'
  const guess = (code: string) => post('/api/client/login/sms', { phone, code })
  for (let count = 0; count < 5; count++) expect(await guess(wrong)).toMatchObject({ status: 400 })
  expect(await guess(code)).toMatchObject({ status: 400, code: 'SMS_CODE_INVALID' })
})

test('a code opens no account that only has the number as its name', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-old-names-'))
  const phone = '13912345679'
  const stranger = { id: 's', username: phone, passwordHash: '', mode: 'proxy', credits: {} }
  writeFileSync(join(stateFolder, 'accounts.json'), JSON.stringify([stranger]))
  const older = await startTestServer({ stateFolder })
  const answer = await fetch(`${older.url}/api/auth/sms/send`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ phone, purpose: 'login' }),
  })
  expect(await answer.json()).toMatchObject({ code: 'PHONE_NOT_REGISTERED' })
  await older.stop()
  rmSync(stateFolder, { recursive: true })
})

test('an account that a full disk refused can be made later', async () => {
  const account = { username: 'eve', email: 'eve@example.com', password: 'long enough' }
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(PendingWrites.prototype, 'writeNow').mockImplementationOnce(() => {
    throw new ApiError(503, 'The disk is full')
  })
  expect(await post('/api/auth/register', account)).toMatchObject({ status: 503 })
  expect(await post('/api/auth/register', account)).toMatchObject({ status: 200 })
})

test('an e-mail account opens with its link', async () => {
  const account = { username: 'ada', email: 'ada@example.com', password: 'long enough' }
  const link = await printed(/http\S+/, () => post('/api/auth/register', account))
  expect(await post('/api/client/login', account)).toMatchObject({ code: 'ACCOUNT_NOT_ACTIVATED' })
  expect((await fetch(link)).status).toBe(200)
  expect(await post('/api/client/login', account)).toMatchObject({ status: 200 })
  expect(await post('/api/auth/register', account)).toMatchObject({ status: 409 })
})
