import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { CredentialName, Credentials } from '@/platform/credentials/credentials'
import { Account } from './account'
import { SIGNED_OUT } from './auth-records'

let safe: Map<CredentialName, string | null>
let credentials: Credentials

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  stubLocalStorage()
  safe = new Map()
  credentials = {
    get: (name) => safe.get(name) ?? null,
    set: (name, value) => void safe.set(name, value),
    stored: async () => {},
  }
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const ada = { id: 'u 1', username: 'ada', isAdmin: false, credit: 5, credits: { total: 5 } }
const signedIn = { ...SIGNED_OUT, user: ada, accessToken: 'secret', mode: 'proxy' as const }

it('finds the account of the last run again, whose secrets lie elsewhere', () => {
  const account = new Account(credentials, 'prod')
  account.replace({ ...signedIn, webUrl: 'https://a.example' }, [{ name: 'small' }, null])
  expect(JSON.stringify(localStorage)).not.toContain('secret')

  const next = new Account(credentials, 'prod')
  expect(next.state).toMatchObject({ user: ada, accessToken: 'secret' })
  expect(next.cloudAuth()).toMatchObject({ webUrl: 'https://a.example', accessToken: 'secret' })
  expect(next.models).toMatchObject([{ name: 'small' }])
  expect(next.storageKey('theme')).toBe('theme__u_1')

  next.replace(SIGNED_OUT, [])
  expect(safe.get('access-token')).toBeNull()
  expect(new Account(credentials, 'prod')).toMatchObject({ state: SIGNED_OUT, models: [] })
})

it('forgets the account of another environment, with its secrets', () => {
  new Account(credentials, 'dev').replace(signedIn)
  expect(new Account(credentials, 'prod').state).toEqual(SIGNED_OUT)
  expect(safe.get('access-token')).toBeNull()
  expect(new Account(credentials, 'dev').state.user).toBeNull()
})

it('leaves the record alone when another tab has changed the account since', () => {
  const asleep = new Account(credentials)
  asleep.replace({ ...signedIn, signedInAt: 'first' })
  const other = new Account(credentials)
  other.replace(SIGNED_OUT, [])
  asleep.change({ feedback: null })
  expect(new Account(credentials).state.user).toBeNull()

  const bob = { ...signedIn, user: { ...ada, id: 'u 2', username: 'bob' }, signedInAt: 'second' }
  other.replace(bob)
  asleep.change({ feedback: null })
  other.change({ feedback: { enabled: true } })
  expect(new Account(credentials).state).toMatchObject({ ...bob, feedback: { enabled: true } })
})

it('tells everybody of a change, whoever fails, and offers cloud chats only to who has them', () => {
  const account = new Account(credentials)
  const told = vi.fn()
  account.onChange(() => {
    throw new Error('a faulty screen')
  })
  account.onChange(told)
  account.replace(signedIn)
  account.change({ mode: 'direct' })
  expect(told).toHaveBeenLastCalledWith({ ...signedIn, mode: 'direct' })
  expect(account.cloudAuth()).toBeNull()
  expect(() => account.requireCloudAuth()).toThrow('登录')
  expect(account.headers()).toMatchObject({ Authorization: 'Bearer secret' })
})
