import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type AuthState, SIGNED_OUT } from './auth-records'
import { type CreditGrantMembers, creditGrantMembers } from './credit-grants'

const grant = { id: 'g1', summary: 'Welcome', amount: 10 }
const credits = { total: 5 }
const user = { id: 'u1', username: 'ada', isAdmin: false, credit: 5, credits }
const offers = { count: 4, items: [{ ...grant, accountType: 'monthly' }] }

let client: { authState: AuthState; refreshUserData: () => Promise<undefined> }
let members: CreditGrantMembers
let answer: { status: number; body: unknown; arrives?: () => void }

beforeEach(() => {
  vi.stubGlobal('fetch', async () => {
    answer.arrives?.()
    return new Response(JSON.stringify(answer.body), { status: answer.status })
  })
  const made = {
    authState: { ...SIGNED_OUT, user, accessToken: 't', creditGrants: offers } as AuthState,
    refreshUserData: vi.fn(async () => undefined),
    _getAccountAuth: () => ({ webUrl: 'http://server', accessToken: 't', deviceId: 'd' }),
    _changeAuth(changes: Partial<AuthState>) {
      made.authState = { ...made.authState, ...changes }
    },
  }
  client = made
  members = creditGrantMembers(made)
})
afterEach(() => vi.unstubAllGlobals())

it('takes a claimed grant off the list and counts its credits', async () => {
  const credit = { total: 15, permanent: 10 }
  answer = { status: 200, body: { success: true, granted: { amount: 10 }, credit } }
  expect(await members.claimCreditGrant('g1')).toMatchObject({ success: true })
  expect(client.authState.user).toMatchObject({ credit: 15, credits: credit })
  expect(client.authState.creditGrants).toEqual({ count: 3, items: [] })
})

it('asks the server again when a grant was claimed on another device', async () => {
  answer = { status: 409, body: { code: 'CLAIM_ALREADY_DONE' } }
  expect(await members.claimCreditGrant('g1')).toMatchObject({ success: false })
  expect(client.refreshUserData).toHaveBeenCalled()
})

it('forgets a grant only when it is dismissed for good', async () => {
  answer = { status: 200, body: { success: true } }
  expect(await members.dismissCreditGrant('g1', 'later')).toBe(true)
  expect(client.authState.creditGrants?.items).toHaveLength(1)
  expect(await members.dismissCreditGrant('g1')).toBe(true)
  expect(client.authState.creditGrants).toEqual({ count: 3, items: [] })
})

it('keeps an answer from the account that signed in meanwhile', async () => {
  const next = { ...SIGNED_OUT, accessToken: 'next' }
  const arrives = () => {
    client.authState = next
  }
  answer = { status: 200, body: offers, arrives }
  expect(await members.listCreditGrants()).toMatchObject({ count: 1 })
  expect(client.authState).toBe(next)
})
