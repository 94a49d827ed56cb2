import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { NewCloudOrbel } from '@/api/orbels/cloud-orbels'
import '@/foundation/styles/index.css'
import { normalizeCloudOrbelCatalog } from '@/api/orbels/cloud-orbel-catalog'
import { renderWithClient } from '../render-with-client'
import { OrbelCreatorDialog } from './OrbelCreatorDialog'

const name = { en: 'One', zh: '一' }
const catalog = normalizeCloudOrbelCatalog({
  avatars: [{ id: 'kai', label: name }],
  soulTemplates: [{ id: 'calm', label: name, body: { en: 'Be calm.', zh: '冷静。' } }],
  styleDimensions: [{ id: 'humor', left: name, right: name }],
})

const button = (label: string) => page.getByRole('button', { name: label, exact: true })
const nothing = () => {}

afterEach(() => vi.useRealTimers())

test('a catalog that takes too long can be asked for again, and counts when it comes after all', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let answer = nothing
  const getCloudOrbelCatalog = vi.fn(
    () => new Promise((resolve) => (answer = () => resolve(catalog))),
  )
  await renderWithClient(
    { getCloudOrbelCatalog },
    <OrbelCreatorDialog onClose={nothing} onCreated={nothing} />,
  )
  await vi.advanceTimersByTimeAsync(15_000)
  await expect.element(page.getByText('Could not load cloud Orbel catalog.')).toBeVisible()
  await expect.element(button('Retry')).toBeVisible()
  answer()
  await expect.element(page.getByRole('textbox', { name: 'Soul' })).toHaveValue('Be calm.')
  expect(getCloudOrbelCatalog).toHaveBeenCalledOnce()
})

test('a server that knows no figures gets a portrait on the second try', async () => {
  const refusal = Object.assign(new Error('Refused'), { code: 'INVALID_AVATAR_ID' })
  const createCloudOrbel = vi.fn(async ({ avatarId }: NewCloudOrbel) => {
    if (avatarId.startsWith('fig1-')) throw refusal
    return { session: { id: 'home' } }
  })
  const onCreated = vi.fn()
  await renderWithClient(
    { getCloudOrbelCatalog: async () => catalog, createCloudOrbel },
    <OrbelCreatorDialog onClose={nothing} onCreated={onCreated} />,
  )
  await page.getByLabelText('Name').fill(' Theo ')
  await button('Preview').click()
  await expect.element(page.getByText("Hi, I'm Theo.")).toBeVisible()
  await button('Summon').click()
  await expect.element(page.getByText("Cloud Orbels don't support figures yet.")).toBeVisible()

  await button('Back to edit').click()
  await page.getByRole('radio', { name: 'Portrait' }).click({ force: true })
  await button('Preview').click()
  await button('Summon').click()
  await expect.poll(() => onCreated).toHaveBeenCalledExactlyOnceWith('home')
  expect(createCloudOrbel).toHaveBeenLastCalledWith(
    expect.objectContaining({ name: 'Theo', avatarId: 'kai' }),
  )
})
