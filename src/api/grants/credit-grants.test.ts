import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { answerFetch, answerNothing, TEST_AUTH } from '../http/fetch.stub'
import {
  type CreditGrantOffer,
  creditGrantTitle,
  normalizeCreditGrantClaim,
  normalizeCreditGrantDetail,
  normalizeCreditGrantList,
  removeCreditGrantFromList,
  sortCreditGrants,
} from './credit-grant-records'
import { fetchCreditGrants, postCreditGrantClaim } from './credit-grants'

afterEach(() => vi.unstubAllGlobals())

const GRANT = { id: 'g1', summary: 'Welcome', amount: 20 }

test('reads offers and leaves out those that cannot be shown', () => {
  const items = [
    { ...GRANT, uiStyle: 'popup', accountType: 'yearly' },
    { ...GRANT, amount: '20' },
  ]
  expect(normalizeCreditGrantList({ items, count: 7 })).toEqual({
    count: 7,
    items: [
      { ...GRANT, accountType: 'permanent', claimDeadline: null, priority: 0, dismissed: false },
    ],
  })
  expect(normalizeCreditGrantList(null)).toBeNull()
})

test('a grant without a title goes by its summary', () => {
  const grant = normalizeCreditGrantDetail({ ...GRANT, detail: { title: ' ', body: 'Thanks' } })!
  expect(grant).toMatchObject({ status: 'pending', uiStyle: 'banner', claimWindowStart: null })
  expect(creditGrantTitle(grant)).toBe('Welcome')
  expect(creditGrantTitle({ ...grant, detail: { title: 'Hello', body: null } })).toBe('Hello')
})

test('the most important offers come first, and a removed one lowers the count', () => {
  const offer = (id: string, priority: number) => ({ id, priority }) as CreditGrantOffer
  const offers = [offer('b', 5), offer('a', 5), offer('c', 9)]
  expect(sortCreditGrants(offers).map(({ id }) => id)).toEqual(['c', 'a', 'b'])
  expect(removeCreditGrantFromList({ count: 3, items: offers }, 'a')).toEqual({
    count: 2,
    items: [offer('b', 5), offer('c', 9)],
  })
  const twins = [offer('a', 1), offer('a', 1)]
  expect(removeCreditGrantFromList({ count: 1, items: twins }, 'a')).toEqual({
    count: 0,
    items: [],
  })
})

const CLAIMED = { success: true, credit: { total: 60 }, granted: { amount: 20 } }

test.each([
  [
    200,
    CLAIMED,
    { success: true, granted: { amount: 20, accountType: 'permanent' }, credit: { total: 60 } },
  ],
  [200, { ...CLAIMED, credit: { total: '60' } }, { error: 'Invalid credit payload' }],
  [200, { ...CLAIMED, granted: null }, { error: 'Invalid granted payload' }],
  [409, { code: 'CLAIM_ALREADY_DONE' }, { code: 'CLAIM_ALREADY_DONE', error: 'Claim failed' }],
  [410, { error: 'Too late' }, { error: 'Too late', status: 410 }],
  [502, null, { error: 'Claim failed', status: 502 }],
])('a claim answered %i %j', (status, answer, expected) => {
  const outcome = 'success' in expected ? {} : { success: false, status }
  expect(normalizeCreditGrantClaim(answer, status)).toMatchObject({ ...outcome, ...expected })
})

test('a refused list is unknown, not empty, and so is the page of a proxy', async () => {
  answerFetch([500, { items: [] }], [200, '<html>'])
  expect(await fetchCreditGrants(TEST_AUTH)).toBeNull()
  await expect(fetchCreditGrants(TEST_AUTH)).rejects.toThrow('non-JSON')
})

test('nobody waits for ever for the answer to a claim', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  answerNothing()
  const claim = expect(postCreditGrantClaim(TEST_AUTH, 'g1')).rejects.toThrow('timed out')
  await vi.advanceTimersByTimeAsync(60_000)
  await claim
})
