import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { AccountDeletionRequest } from '@/api/account/deletion'
import type { Loaded } from '@/foundation/async/use-load'
import { renderWithClient } from '@/orbels/render-with-client'
import { AccountDeletionAgreement, AccountDeletionScreen } from './AccountDeletionScreen'

const request: AccountDeletionRequest = { requestId: 'r', status: 'pending' }

afterEach(() => vi.restoreAllMocks())

test.each([
  ['withdrawn', AccountDeletionScreen, request, 'Cancel deletion request', null],
  ['begun', AccountDeletionAgreement, null, 'Agree and confirm cancellation', request],
])('no deletion looks %s that the server has refused', async (_, Screen, before, label, after) => {
  vi.spyOn(window, 'confirm').mockReturnValue(true)
  const tell = vi.spyOn(window, 'alert').mockReturnValue()
  const answer = vi.fn().mockResolvedValueOnce({ ok: false, error: 'Ask again tomorrow' })
  answer.mockResolvedValue({ ok: true, request })
  const client = { cancelAccountDeletionRequest: answer, requestAccountDeletion: answer }
  const setData = vi.fn()
  const loaded: Partial<Loaded<typeof before>> = { status: 'ready', data: before, setData }
  const deletion = loaded as Loaded<typeof before>
  await renderWithClient(client, <Screen data={{ deletion }} onScreenChange={() => {}} />)

  const button = page.getByRole('button', { name: label })
  await button.click()
  await expect.poll(() => tell.mock.calls).toEqual([['Ask again tomorrow']])
  await expect.element(button).toBeEnabled()
  expect(setData).not.toHaveBeenCalled()

  await button.click()
  await expect.poll(() => setData.mock.calls).toEqual([[after]])
})
