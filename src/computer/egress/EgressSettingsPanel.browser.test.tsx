import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { renderWithClient } from '@/orbels/render-with-client'
import { EgressSettingsPanel } from './EgressSettingsPanel'

afterEach(() => vi.restoreAllMocks())

test('the cloud browser goes online through a computer of the user only when they agree', async () => {
  const agree = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true)
  const overview = { available: true, platformDefault: 'web', route: 'default', devices: [] }
  const setBrowserEgressRoute = vi.fn(async () => ({ ok: true, overview }))
  const client = {
    getBrowserEgress: async () => ({ ok: true, overview }),
    setBrowserEgressRoute,
    setBrowserEgressFailPolicy: setBrowserEgressRoute,
    onAuthStateChanged: () => () => {},
  }
  await renderWithClient(client, <EgressSettingsPanel />)
  const toggle = page.getByRole('switch', { name: 'Go online through my computer' })
  await toggle.click()
  await expect.poll(() => agree.mock.calls).toHaveLength(1)
  expect(setBrowserEgressRoute).not.toHaveBeenCalled()
  await toggle.click()
  await expect.poll(() => setBrowserEgressRoute.mock.calls[0]).toEqual(['device'])
})
