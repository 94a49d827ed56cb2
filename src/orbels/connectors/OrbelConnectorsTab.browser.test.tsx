/*
 * Drives the connectors tab in a real browser against small hand-made clients, which hold just the
 * calls that a test needs. The tests follow a connection through its awkward moments: an ending
 * that the user declines, messengers that fail or arrive late, and answers that get lost on the
 * way. Mocks with a "once" value play a failure first and the recovery after it, so the order of
 * the calls matters.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { renderWithClient } from '../render-with-client'
import { OrbelConnectorsTab } from './OrbelConnectorsTab'

// The spy on window.confirm and the faked timers are global and would otherwise reach into the
// next test.
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Active and bound to its owner, but without connectedAt, so for Feishu it counts as 'attention'
 * and not as 'connected'. Without a groups capability, the panel leaves out the switch and the
 * list for groups.
 */
const connector = { status: 'active', capabilities: { vault: 'off' }, ownerBound: true }

const openTab = (client: object) =>
  renderWithClient(
    client,
    <OrbelConnectorsTab
      orbel={{ id: 'ada', name: 'Ada' }}
      refreshes={0}
      onOpenSession={() => {}}
    />,
  )

test.each([
  ['WeChat', 'Disconnect'],
  ['Feishu', 'Disconnect'],
  ['Paperclip', 'Remove'],
])('%s is disconnected only when the user agrees', async (channel, label) => {
  // One mock serves as both ways to end a connection, so the same checks hold for all three
  // channels.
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
  await openTab(client)
  await page.getByRole('radio', { name: channel }).click()
  // The first question is declined, later ones are agreed to.
  const agree = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValue(true)
  const button = page.getByRole('button', { name: label })
  await button.click()
  // Waiting for the question and for the enabled button comes first, because the check below would
  // also pass if the click had not been handled yet.
  await expect.poll(() => agree.mock.calls).toHaveLength(1)
  await expect.element(button).toBeEnabled()
  expect(disconnect).not.toHaveBeenCalled()
  await button.click()
  await expect.poll(() => disconnect.mock.calls).toHaveLength(1)
})

test('Paperclip can be set up while the messengers are down, and stays when they are back', async () => {
  const wechat = { enabled: true, connector: null }
  const feishu = { enabled: false, connector, groups: [] }
  // The first load fails and later ones succeed, which is what Retry relies on.
  const get = vi.fn(async () => ({ wechat, feishu })).mockRejectedValueOnce(new Error('No line'))
  await openTab({
    imConnectors: { get },
    getPaperclipConnector: async () => ({ connector: null, events: [] }),
  })
  const address = page.getByLabelText('Paperclip address')
  // Filling the field also focuses it, and the tab takes that as picking Paperclip. Hence the
  // panel stays when WeChat is put before it.
  await address.fill('https://paperclip.example')
  await expect.element(page.getByRole('alert')).toHaveTextContent('No line')
  await page.getByRole('button', { name: 'Retry' }).click()
  await expect.element(page.getByRole('radio', { name: 'WeChat' })).toBeInTheDocument()
  await expect.element(address).toHaveValue('https://paperclip.example')
  await expect.element(address).toBeVisible()

  // A connection of the kind that the server no longer offers can be ended, not renewed.
  await page.getByRole('radio', { name: 'Feishu' }).click({ force: true })
  await expect.element(page.getByRole('button', { name: 'Disconnect' })).toBeVisible()
  expect(page.getByRole('button', { name: 'Change credentials' }).query()).toBeNull()
})

test('messengers that arrive late come first, unless the user is busy with Paperclip', async () => {
  const wechat = { enabled: true, connector }
  const feishu = { enabled: false, connector: null, groups: [] }
  for (const isBusy of [false, true]) {
    // The executor of the promise runs at once, so this empty function is replaced before anything
    // can call it.
    let arrive = (_: object) => {}
    const arrived = new Promise<object>((resolve) => {
      arrive = resolve
    })
    const screen = await openTab({
      imConnectors: { get: () => arrived },
      getPaperclipConnector: async () => ({ connector: null, events: [] }),
    })
    const address = page.getByLabelText('Paperclip address')
    // The address shows up once the tab's patience of 2000 ms is over; until then there is a
    // placeholder.
    await expect.element(address).toBeVisible()
    if (isBusy) await address.click()
    arrive({ wechat, feishu })
    const chosen = page.getByRole('radio', { name: isBusy ? 'Paperclip' : 'WeChat' })
    await expect.element(chosen).toBeChecked()
    // Otherwise the second round would find the fields of two tabs.
    await screen.unmount()
  }
})

test('a connection that Paperclip has approved is shown as soon as it can be loaded', async () => {
  // Faking just these two lets the test decide when the next poll is due, while Date and the rest
  // run on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const answer = (status: string) => ({ connector: { id: 'c1', status }, events: [] })
  const getPaperclipConnector = vi
    .fn(async () => answer('of tomorrow'))
    .mockResolvedValueOnce(answer('joining'))
    .mockRejectedValueOnce(new Error('No line'))
  await openTab({
    imConnectors: { get: () => Promise.reject(Object.assign(new Error(), { status: 404 })) },
    getPaperclipConnector,
    // The approval comes without the connector, so the panel has to load it again; that load fails
    // once and then succeeds.
    pollPaperclipJoin: async () => ({ status: 'active', connector: null }),
  })
  await expect.element(page.getByRole('alert')).toHaveTextContent('No line')
  await expect.element(page.getByText('Asked to join')).toBeVisible()
  await vi.advanceTimersByTimeAsync(4000)
  await expect.element(page.getByRole('button', { name: 'Remove' })).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('a WeChat account is bound although the answer to its digits got lost, and no error stays', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const feishu = { enabled: false, connector: null, groups: [] }
  const wechat = { enabled: true, connector: null as object | null }
  await openTab({
    imConnectors: {
      // The copy gives each load a new object, so the change made in submitWechatCode shows up
      // through another load and not through an object the tab already holds.
      get: async () => ({ wechat: { ...wechat }, feishu }),
      startWechat: async () => ({ id: '1', status: 'need_verify' }),
      submitWechatCode: async () => {
        wechat.connector = connector
        throw new Error('No line')
      },
      pollWechat: async () => ({ id: '1', status: 'confirmed' }),
    },
    getPaperclipConnector: async () => ({ connector: null, events: [] }),
  })
  await page.getByRole('button', { name: 'Connect WeChat' }).click()
  await page.getByRole('textbox').fill('1234')
  await page.getByRole('button', { name: 'Submit' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('No line')
  const passSecond = () => vi.advanceTimersByTimeAsync(1000)
  // Each look first moves the faked clock on by one second, until a poll has cleared the error.
  await expect.poll(() => passSecond().then(() => page.getByRole('alert').query())).toBeNull()
  await expect.element(page.getByText('Connected', { exact: true })).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Submit' })).not.toBeInTheDocument()
})
