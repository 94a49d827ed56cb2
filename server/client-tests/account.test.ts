import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openClient } from '@/client/open-client'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost } from '@/platform/host'
import { trafficCounter } from '@/vault/status/traffic-counter'
import {
  delayAnswers,
  restartTestClient,
  signIn,
  startTestClient,
  type TestClient,
} from '../test-client'
import { DEMO_PASSWORD, signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
let client: TestClient
let storage: Map<string, string>

beforeEach(async () => {
  client = await startTestClient()
  storage = stubLocalStorage()
})
afterEach(() => client.logout())
afterAll(() => server.stop())

const fileNames = async (path: string) =>
  (
    await getHost()
      .files.list(path)
      .catch(() => [])
  ).map(({ name }) => name)

test('the secrets of an account stay in the safe place, and end with it', async () => {
  await signIn(client, server)
  const { accessToken, liteLlmKey, user } = client.account.state
  const secrets = [accessToken, liteLlmKey].map(String)
  await client.account.whenStored()
  expect(await getHost().credentials.read('access-token')).toBe(accessToken)
  expect([...storage.values()].filter((text) => secrets.some((s) => text.includes(s)))).toEqual([])

  client = await restartTestClient()
  expect(client.account.state).toMatchObject({ accessToken, liteLlmKey, user })
  expect(client.getAvailableModels()).not.toEqual([])

  await client.logout()
  await client.account.whenStored()
  expect(await getHost().credentials.read('access-token')).toBeNull()
  expect(await getHost().credentials.read('llm-proxy-key')).toBeNull()
  expect([storage.has('orbel_auth_state'), storage.has('orbel_available_models')]).toEqual([
    false,
    false,
  ])
  expect(client.account.state).toMatchObject({ user: null, accessToken: null })
  expect(client.getServerUrl()).toBe(client.account.signInServerUrl())
})

test('the record of another environment counts for nothing', async () => {
  await signIn(client, server)
  const record = JSON.parse(storage.get('orbel_auth_state')!)
  storage.set('orbel_auth_state', JSON.stringify({ ...record, env: 'dev' }))
  client = await restartTestClient()
  expect(client.account.state.user).toBeNull()
  await client.account.whenStored()
  expect(await getHost().credentials.read('access-token')).toBeNull()
  expect(storage.has('orbel_auth_state')).toBe(false)
})

test('a user whose secret is lost is told once to sign in again', async () => {
  await signIn(client, server)
  await client.account.whenStored()
  await getHost().credentials.remove('access-token')
  const opened = openClient(await loadCredentials(getHost().credentials))
  client = { ...opened.client, ...opened }
  const failed = vi.fn()
  client.onAuthFailure(failed)
  await Promise.resolve()
  expect(failed.mock.calls).toEqual([
    [{ code: 'AUTH_MISSING', message: 'Authentication expired. Please login again.' }],
  ])
})

test('a refused sign-in changes nothing', async () => {
  expect(await client.login('demo', 'wrong', server.url)).toEqual({
    code: 'INVALID_CREDENTIALS',
    error: 'Wrong username or password',
  })
  expect(client.account.state.user).toBeNull()
  expect(storage.has('orbel_auth_state')).toBe(false)
})

test('an answer that names nobody is no sign-in, and leaves the account as it is', async () => {
  await signIn(client, server)
  const { user } = client.account.state
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(Response.json({}))
  expect(await client.login('demo', DEMO_PASSWORD, server.url)).toEqual({ error: 'HTTP 200' })
  expect(client.account.state.user).toEqual(user)
})

test('a deletion of the account that another device has withdrawn ends here too', async () => {
  await signIn(client, server)
  await client.requestAccountDeletion({ confirm: 'DELETE' })
  const other = await signInTo(server)
  await other.send('POST', '/api/account/deletion-request/cancel', {})
  expect(await client.cancelAccountDeletionRequest()).toEqual({ ok: true })
})

test('each account finds its own chats, however quickly they change', async () => {
  await client.createSession({ title: 'of nobody' })
  await signIn(client, server)
  const first = client.account.profileId
  await client.createSession({ title: 'of the first' })
  void client.logout()
  await signIn(client, server, 'local')
  const second = client.account.profileId
  await client.createSession({ title: 'of the second' })
  const titles = async () => (await client.getAgentBootstrap()).sessions.map(({ title }) => title)
  expect(await titles()).toEqual(['of the second'])
  expect(client.workspaces.getRootDir()).toBe(`users/${second}/workspace`)
  expect(client.vault.files.getRootDir()).toBe(`users/${second}/vault`)

  await client.logout()
  expect(await titles()).toEqual(['of nobody'])
  const stored = await getHost().files.readText(`users/${first}/sessions.json`)
  expect(stored).toContain('of the first')
  expect(stored).not.toContain('of the second')
})

test('what an account leaves behind counts for nobody after it', async () => {
  await signIn(client, server)
  const usage = { path: '/api/client/usage/report', times: 10, status: 503 }
  server.faults.add(usage)
  trafficCounter.recordUpload(1000)
  delayAnswers('/api/client/me', () => 100)
  const refreshing = client.refreshUserData()
  await client.logout()
  const { state } = client.account
  await refreshing
  expect(client.account.state).toEqual(state)
  expect([...storage.values()].join()).not.toContain('1000')
  server.faults.clear()
})

test('signing out saves what is being written, whatever the screens do', async () => {
  await signIn(client, server)
  const profile = client.account.profileId
  const save = () => client.vault.files.writeFileText('note.md', 'typed')
  client.vault.files.unsavedTexts.hold('note.md', { save, drop: () => {} })
  const fail = () => {
    throw new Error('a faulty screen')
  }
  client.onAuthStateChanged(fail)
  client.onVaultClaimStatusChanged(fail)
  client.onSessionsListChanged(fail)
  client.onAskUserCleared(fail)
  client.onPermissionRequest(fail)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await client.logout()
  expect(await fileNames(`users/${profile}/vault`)).toEqual(['note.md'])
  expect(await fileNames('anonymous/vault')).toEqual([])
  expect(client.vault.files.getRootDir()).toBe('anonymous/vault')
})
