import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { renderWithClient } from '@/orbels/render-with-client'
import { CreditGrantOfferDialog } from './CreditGrantOfferDialog'

test('a gift that was claimed on another device says so, and is offered no longer', async () => {
  const grant = {
    id: 'gift',
    summary: 'A gift',
    amount: 50,
    accountType: 'permanent',
    claimDeadline: '2099-01-01T00:00:00Z',
    detail: { title: null, body: null },
    status: 'claimed',
  }
  const client = { getCreditGrantDetail: async () => grant, refreshUserData: vi.fn() }
  await renderWithClient(client, <CreditGrantOfferDialog offerId="gift" onClose={() => {}} />)
  await expect.element(page.getByText('You already claimed this.')).toBeVisible()
  expect(page.getByRole('button', { name: 'Claim', exact: true }).elements()).toEqual([])
  await expect.poll(() => client.refreshUserData.mock.calls.length).toBe(1)
})
