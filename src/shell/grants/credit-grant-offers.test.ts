import { expect, test } from 'vitest'
import type { CreditGrantOffer } from '@/api/grants/credit-grant-records'
import { claimDeadlineText, pickCreditGrantOffer } from './credit-grant-offers'

const offer = (id: string, more: Partial<CreditGrantOffer> = {}): CreditGrantOffer => ({
  id,
  summary: id,
  amount: 10,
  accountType: 'permanent',
  claimDeadline: null,
  priority: 0,
  dismissed: false,
  ...more,
})

test('the most important offer is shown, and after its closing the next', () => {
  const offers = [offer('small', { priority: 5 }), offer('big', { priority: 9 })]
  expect(pickCreditGrantOffer(offers, 'banner', new Set())?.id).toBe('big')
  expect(pickCreditGrantOffer(offers, 'banner', new Set(['big']))?.id).toBe('small')
})

test('silent and dismissed offers show by themselves nowhere', () => {
  const offers = [offer('silent', { uiStyle: 'silent' }), offer('dismissed', { dismissed: true })]
  expect(pickCreditGrantOffer(offers, 'banner', new Set())).toBeUndefined()
  expect(pickCreditGrantOffer(offers, 'modal', new Set())).toBeUndefined()
})

test.each([
  ['2026-02-03T12:30:00', /Feb 3.*12:30/],
  ['soon', undefined],
  [null, undefined],
])('the end %s of an offer', (claimDeadline, shown) => {
  const text = claimDeadlineText({ claimDeadline }, 'en')
  if (shown) expect(text).toMatch(shown)
  else expect(text).toBeUndefined()
})
