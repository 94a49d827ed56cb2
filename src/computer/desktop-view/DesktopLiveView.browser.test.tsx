import { afterEach, expect, it, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { translate } from '@/foundation/i18n/translate'
import { DesktopLiveView } from './DesktopLiveView'

afterEach(() => vi.restoreAllMocks())

it('gives nobody control of a view that has no picture, and says in plain words that the line broke', async () => {
  const input = { url: 'ws://localhost:1/' }
  const server = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async () =>
      Response.json({ viewId: 'view', canvas: null, media: null, input, heartbeatMs: 1000 }),
    )
  const slot = document.createElement('div')
  document.body.append(slot)
  const auth = { webUrl: '', accessToken: 'token', deviceId: 'phone' }
  const screen = await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <DesktopLiveView auth={auth} screenId="1" defaultControl actionsSlot={slot} />
    </I18nProvider>,
  )
  await expect.element(screen.getByRole('status')).toHaveTextContent(/^The live view stopped$/)
  await expect.element(screen.getByRole('button', { name: 'Reconnect' })).toBeVisible()
  expect(slot).toBeEmptyDOMElement()
  server.mockRejectedValue(new TypeError('Failed to fetch'))
  await expect
    .element(screen.getByRole('status'))
    .toHaveTextContent(`The live view stopped${translate('en', 'network.offline_banner')}`)
  slot.remove()
})
