import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { renderWithClient } from '../render-with-client'
import { OrbelConnectorsTab } from './OrbelConnectorsTab'

afterEach(() => vi.restoreAllMocks())

const connector = { status: 'active', capabilities: { vault: 'off' }, ownerBound: true }

test.each([
  ['WeChat', 'Disconnect'],
  ['Feishu', 'Disconnect'],
  ['Paperclip', 'Remove'],
])('%s is disconnected only when the user agrees', async (channel, label) => {
  const disconnect = vi.fn(async () => undefined)
  const client = {
    imConnectors: {
      get: async () => ({
        wechat: { enabled: true, connector },
        feishu: { enabled: true, connector, groups: [] },
      }),
      disconnect,
    },
    getPaperclipConnector: async () => ({ connector: { status: 'of tomorrow' }, events: [] }),
    deletePaperclipConnector: disconnect,
  }
  const orbel = { id: 'ada', name: 'Ada' }
  await renderWithClient(
    client,
    <OrbelConnectorsTab orbel={orbel} refreshes={0} onOpenSession={() => {}} />,
  )
  await page.getByRole('radio', { name: channel }).click()
  const agree = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValue(true)
  const button = page.getByRole('button', { name: label })
  await button.click()
  await expect.poll(() => agree.mock.calls).toHaveLength(1)
  await expect.element(button).toBeEnabled()
  expect(disconnect).not.toHaveBeenCalled()
  await button.click()
  await expect.poll(() => disconnect.mock.calls).toHaveLength(1)
})
