/*
 * Drives the creator dialog in a browser, with a real NewOrbel behind it and mocked server calls.
 * One NewOrbel is built per test, and each further opening renders a fresh dialog over that same
 * object, so a test can leave and return while the draft and a running request live on. Promises
 * whose resolver is kept in a variable let a test choose the moment at which the server replies.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import {
  type CloudOrbelCatalog,
  normalizeCloudOrbelCatalog,
} from '@/api/orbels/cloud-orbel-catalog'
import type { NewCloudOrbel } from '@/api/orbels/cloud-orbels'
import type { MobileClient } from '@/client/mobile-client'
import { NewOrbel } from '@/client/orbels/new-orbel'
import '@/foundation/styles/index.css'
import { renderWithClient } from '../render-with-client'
import { OrbelCreatorDialog } from './OrbelCreatorDialog'

const name = { en: 'One', zh: '一' }
const catalog = normalizeCloudOrbelCatalog({
  avatars: [{ id: 'kai', label: name }],
  soulTemplates: [{ id: 'calm', label: name, body: { en: 'Be calm.', zh: '冷静。' } }],
  styleDimensions: [{ id: 'humor', left: name, right: name }],
})

const button = (label: string) => page.getByRole('button', { name: label, exact: true })
/**
 * Does nothing wherever a function is demanded: as an unsubscriber, as onClose, and as the first
 * value of answer before a promise has been made.
 */
const nothing = () => {}

/** Opens the creator, with a client that outlives it. */
async function open(client: Partial<MobileClient>) {
  // Creation goes through NewOrbel and not straight from the dialog, so the mock has to be handed
  // to its constructor.
  const { createCloudOrbel = vi.fn() } = client
  const newOrbel = new NewOrbel({ profileId: 'ada', onChange: () => nothing }, createCloudOrbel)
  // The client's own entries are spread last, so a test can replace the catalog call that
  // otherwise answers at once.
  const openAgain = () =>
    renderWithClient(
      { getCloudOrbelCatalog: async () => catalog, newOrbel, ...client },
      <OrbelCreatorDialog onClose={nothing} />,
    )
  return { newOrbel, openAgain, ...(await openAgain()) }
}

const homeChat = (id: string) => ({ session: { id } }) as Awaited<Creation>
type Creation = ReturnType<MobileClient['createCloudOrbel']>

afterEach(() => vi.useRealTimers())

test('a catalog that takes too long can be asked for again, and counts when it comes after all', async () => {
  // Only the timeout functions are faked: the test can jump over the wait while intervals,
  // animation frames and dates stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let answer = nothing
  const getCloudOrbelCatalog = vi.fn(
    () => new Promise<CloudOrbelCatalog>((resolve) => (answer = () => resolve(catalog))),
  )
  await open({ getCloudOrbelCatalog })
  await vi.advanceTimersByTimeAsync(15_000)
  await expect.element(page.getByText('Could not load cloud Orbel catalog.')).toBeVisible()
  await expect.element(button('Retry')).toBeVisible()
  // The first and only request answers after the failure was shown, and the form still appears
  // without a press on Retry.
  answer()
  await expect.element(page.getByRole('textbox', { name: 'Soul' })).toHaveValue('Be calm.')
  expect(getCloudOrbelCatalog).toHaveBeenCalledOnce()
})

test('a server that knows no figures gets a portrait on the second try', async () => {
  const refusal = Object.assign(new Error('Refused'), { code: 'INVALID_AVATAR_ID' })
  const createCloudOrbel = vi.fn(async ({ avatarId }: NewCloudOrbel) => {
    // A new draft starts with a figure, so the first try sends an id with this prefix and is
    // refused; the portrait's id, 'kai', gets through.
    if (avatarId.startsWith('fig1-')) throw refusal
    return homeChat('home')
  })
  const { newOrbel } = await open({ createCloudOrbel })
  const outcomes: (string | null)[] = []
  newOrbel.onOutcome((homeChatId) => outcomes.push(homeChatId))
  await page.getByRole('textbox', { name: 'Name' }).fill(' Theo ')
  await button('Preview').click()
  await expect.element(page.getByText("Hi, I'm Theo.")).toBeVisible()
  await button('Summon').click()
  await expect.element(page.getByText("Cloud Orbels don't support figures yet.")).toBeVisible()

  // Going back clears the error but keeps the draft, so the name need not be typed again.
  await button('Back to edit').click()
  await page.getByRole('radio', { name: 'Portrait' }).click({ force: true })
  await button('Preview').click()
  await button('Summon').click()
  // One outcome per try: null for the refused figure, then the id of the home chat.
  await expect.poll(() => outcomes).toEqual([null, 'home'])
  expect(createCloudOrbel).toHaveBeenLastCalledWith(
    expect.objectContaining({ name: 'Theo', avatarId: 'kai' }),
  )
})

test('whoever comes back finds what they wrote, and the request that still runs', async () => {
  let answer = nothing
  const createCloudOrbel = vi.fn(
    () => new Promise<Awaited<Creation>>((resolve) => (answer = () => resolve(homeChat('home')))),
  )
  const { newOrbel, openAgain, unmount } = await open({ createCloudOrbel })
  await page.getByRole('textbox', { name: 'Name' }).fill('Theo')
  await page.getByRole('textbox', { name: 'Soul' }).fill('Mine.')
  await unmount()

  const second = await openAgain()
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Theo')
  await expect.element(page.getByRole('textbox', { name: 'Soul' })).toHaveValue('Mine.')
  await button('Preview').click()
  await button('Summon').click()
  await second.unmount()

  // The request is still pending, so this dialog starts on the preview instead of the form.
  const third = await openAgain()
  await expect.element(page.getByText("Hi, I'm Theo.")).toBeVisible()
  await expect.element(button('Creating…')).toBeDisabled()
  await third.unmount()
  // No dialog is mounted by now, so the draft can only be cleared by NewOrbel itself.
  answer()
  await expect.poll(() => newOrbel.store.get().draft).toBeNull()
  expect(createCloudOrbel).toHaveBeenCalledOnce()

  await openAgain()
  await page.getByRole('textbox', { name: 'Name' }).fill('Ada')
  // Cancel throws the draft away, unlike the unmounting above, which kept it.
  await button('Cancel').click()
  expect(newOrbel.store.get().draft).toBeNull()
})
