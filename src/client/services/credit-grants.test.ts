import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CreditGrantList } from '@/api/grants/credit-grant-records'
import type { Account } from '../account/account'
import { SIGNED_OUT } from '../account/auth-records'
import { openTestOwners } from '../test-owners'
import { type CreditGrantMembers, creditGrantMembers } from './credit-grants'

const grant = { id: 'g1', summary: 'Welcome', amount: 10 }
const credits = { total: 5 }
const user = { id: 'u1', username: 'ada', isAdmin: false, credit: 5, credits }
const offers = { count: 4, items: [{ ...grant, accountType: 'monthly' }] }

let account: Account
let members: CreditGrantMembers
let answer: { status: number; body: unknown; arrives?: () => void }
const refreshUserData = vi.fn(async () => undefined)

beforeEach(async () => {
  account = (await openTestOwners()).account
  account.change({ user, creditGrants: offers as CreditGrantList })
  members = creditGrantMembers(account, refreshUserData)
  vi.stubGlobal('fetch', async () => {
    answer.arrives?.()
    return new Response(JSON.stringify(answer.body), { status: answer.status })
  })
})
afterEach(() => vi.unstubAllGlobals())

it('takes a claimed grant off the list and counts its credits', async () => {
  const credit = { total: 15, permanent: 10 }
  answer = { status: 200, body: { success: true, granted: { amount: 10 }, credit } }
  expect(await members.claimCreditGrant('g1')).toMatchObject({ success: true })
  expect(account.state.user).toMatchObject({ credit: 15, credits: credit })
  expect(account.state.creditGrants).toEqual({ count: 3, items: [] })
})

it('asks the server again when a grant was claimed on another device', async () => {
  answer = { status: 409, body: { code: 'CLAIM_ALREADY_DONE' } }
  expect(await members.claimCreditGrant('g1')).toMatchObject({ success: false })
  expect(refreshUserData).toHaveBeenCalled()
})

it('forgets a grant only when it is dismissed for good', async () => {
  answer = { status: 200, body: { success: true } }
  expect(await members.dismissCreditGrant('g1', 'later')).toBe(true)
  expect(account.state.creditGrants?.items).toHaveLength(1)
  expect(await members.dismissCreditGrant('g1')).toBe(true)
  expect(account.state.creditGrants).toEqual({ count: 3, items: [] })

  answer = { status: 200, body: { items: [{ ...grant, dismissed: true }] } }
  expect(await members.listCreditGrants({ includeDismissed: true })).toMatchObject({ count: 1 })
  expect(account.state.creditGrants).toEqual({ count: 0, items: [] })
})

it('keeps an answer from the account that signed in meanwhile', async () => {
  const next = { ...SIGNED_OUT, accessToken: 'next' }
  const arrives = () => account.replace(next)
  answer = { status: 200, body: offers, arrives }
  expect(await members.listCreditGrants()).toMatchObject({ count: 1 })
  expect(account.state).toEqual(next)

  const after = { ...next, user: { ...user, id: 'u2' } }
  account.replace({ ...next, accessToken: 'first' })
  const credit = { total: 15 }
  const body = { success: true, granted: { amount: 10 }, credit }
  answer = { status: 200, body, arrives: () => account.replace(after) }
  expect(await members.claimCreditGrant('g1')).toMatchObject({ success: true })
  expect(account.state).toEqual(after)
})
