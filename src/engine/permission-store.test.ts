import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { type PermissionScope, PermissionStore } from './permission-store'

beforeEach(() => {
  stubLocalStorage()
})

/** Answers a request to write this note with "always". */
async function allowAlways(store: PermissionStore, path: string, scope?: PermissionScope) {
  const asked = store.requestPermission('chat', 'write', path, true)
  store.respond(store.getSummary().pendingRequests[0]!.id, 'always-allow', scope)
  expect(await asked).toBe('always-allow')
}

test.each([
  ['src/a.ts', false, 'allowed'],
  ['.orbel/a', false, 'denied'],
  ['notes/.orbel-dev/a', true, 'denied'],
  ['/tmp/a.md', true, 'allowed'],
  ['notes/a.md', true, 'ask-user'],
  ['tmp/../../sessions.json', true, 'denied'],
  ['tmp/../notes/a.md', true, 'ask-user'],
  ['..\\a.md', true, 'denied'],
])('writing %s (a note: %s) is %s without any rule', (path, isVault, status) => {
  expect(new PermissionStore().checkPermission('write', path, isVault).status).toBe(status)
})

test.each([
  ['directory', ['allowed', 'allowed', 'ask-user', 'ask-user', 'ask-user']],
  ['file', ['allowed', 'ask-user', 'ask-user', 'ask-user', 'ask-user']],
  ['vault', ['allowed', 'allowed', 'allowed', 'allowed', 'allowed']],
] as const)('"always" for a %s reaches as far as it says', async (scope, expected) => {
  const store = new PermissionStore()
  await allowAlways(store, 'notes/daily/a.md', scope)
  const paths = [
    '/notes/daily/a.md',
    'notes/daily/b.md',
    'vault/notes/daily/a.md',
    'notes/dailyx.md',
    'notes/daily/../../c.md',
  ]
  expect(paths.map((path) => store.checkPermission('write', path, true).status)).toEqual(expected)
  expect(store.checkPermission('read', 'notes/daily/a.md', true).status).toBe('ask-user')
})

test('the rules of a profile outlive the app, and a denial counts more than a grant', async () => {
  const store = new PermissionStore()
  store.loadFromKey('profile')
  await allowAlways(store, 'notes/a.md')
  const [rule] = store.getSummary().rules

  const restarted = new PermissionStore()
  restarted.loadFromKey('profile')
  expect(restarted.getSummary().rules).toEqual([rule])
  const denial = { ...rule, id: 'deny', decision: 'deny', pathPrefix: 'notes/a.md' }
  localStorage.setItem('profile', JSON.stringify([rule, denial, null]))
  restarted.loadFromKey('profile')
  expect(restarted.checkPermission('write', 'notes/a.md', true)).toEqual({
    status: 'denied',
    source: 'user',
  })
  restarted.removeRule('deny')
  restarted.loadFromKey('profile')
  expect(restarted.checkPermission('write', 'notes/a.md', true).source).toBe('granted')
  restarted.loadFromKey('other')
  expect(restarted.getSummary().rules).toEqual([])
})

test('a request waits for its own answer, whatever a listener does', async () => {
  const store = new PermissionStore()
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => logged.mockRestore())
  store.onRequest(() => {
    throw new Error('Broken screen')
  })
  const heard = vi.fn()
  const forget = store.onRequest(heard)
  const first = store.requestPermission('chat', 'delete', 'a.md', true)
  forget()
  const second = store.requestPermission('chat', 'read', 'b.md', true)
  expect(heard).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ path: 'a.md', workspaceId: 'vault', isWithinWorkspace: false }),
  )
  expect(logged).toHaveBeenCalledTimes(2)
  const [a, b] = store.getSummary().pendingRequests
  store.respond('unknown', 'allow')
  store.respond(b!.id, 'allow')
  store.respond(a!.id, 'deny')
  expect(await Promise.all([first, second])).toEqual(['deny', 'allow'])
  expect(store.getSummary()).toEqual({ rules: [], pendingRequests: [] })
})
