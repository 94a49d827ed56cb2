import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { MemoryCardItem } from '@/api/memory/memory-cards'
import { renderWithClient } from '../render-with-client'
import { MemoryCardRow } from './MemoryCardRow'

const CARD: MemoryCardItem = {
  id: '1',
  content: 'Lives in Porto',
  visibility: 'shared',
  block: 'peer',
  origin: 'stated',
  sensitive: false,
  lockedByUser: false,
  updatedAt: '2026-05-01T10:00:00Z',
  orbelId: 'ada',
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

async function open(item: Partial<MemoryCardItem>, allowVisibility = true) {
  const updateMemoryCardItem = vi.fn(async () => CARD)
  const client = { updateMemoryCardItem, deleteMemoryCardItem: async () => undefined }
  const handlers = { allowVisibility, onChanged: vi.fn(), onRemoved: vi.fn() }
  await renderWithClient(client, <MemoryCardRow item={{ ...CARD, ...item }} {...handlers} />)
  await button('More').click()
  return Object.assign(updateMemoryCardItem, handlers)
}

test.each<[string, Partial<MemoryCardItem>, string[]]>([
  ['a plain card', {}, ['Edit', 'Make private', 'History', 'Delete']],
  ['a private one', { visibility: 'private' }, ['Edit', 'Share', 'History', 'Delete']],
  ['a guess', { origin: 'inferred' }, ['Edit', 'History', 'Delete']],
  ['a sensitive one', { sensitive: true }, ['Edit', 'History', 'Delete']],
  ['an agreement', { block: 'agreement' }, ['Edit', 'History', 'Delete']],
  ['one of the user', { orbelId: undefined }, ['Edit', 'Make private', 'Delete']],
])('%s offers what can be done with it', async (_, item, actions) => {
  await open(item)
  const offered = page
    .getByRole('button')
    .elements()
    .map(({ textContent }) => textContent)
  expect(offered.filter(Boolean)).toEqual(actions)
})

test('only a text that has changed is sent', async () => {
  const update = await open({})
  for (const text of ['  Lives in Porto ', ' ', 'Lives by the sea ']) {
    await button('Edit').click()
    await page.getByRole('textbox').fill(text)
    await button('Save').click()
    await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
  }
  expect(update).toHaveBeenCalledExactlyOnceWith('1', { content: 'Lives by the sea' })
})

test('whoever edits a text goes on at its end', async () => {
  await open({})
  await button('Edit').click()
  await userEvent.keyboard('!')
  await expect.element(page.getByRole('textbox')).toHaveValue('Lives in Porto!')
})

test('words that are added while a text is being saved stay to be saved', async () => {
  const update = await open({})
  let answer = (_: MemoryCardItem): void => undefined
  update.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await button('Edit').click()
  const text = page.getByRole('textbox')
  await text.fill('Lives by the sea')
  await button('Save').click()
  await text.fill('Lives by the sea, in winter too')
  answer(CARD)
  await expect.element(button('Save')).toBeEnabled()
  await expect.element(text).toHaveValue('Lives by the sea, in winter too')
})

test('a card goes at the second tap, also where a press takes the focus off buttons', async () => {
  const { onRemoved } = await open({})
  await button('Delete').click()
  const confirm = button('Delete?').element() as HTMLElement
  expect(document.activeElement).toBe(confirm)
  // As all browsers of iPhones do.
  const press = new MouseEvent('mousedown', { bubbles: true, cancelable: true })
  if (confirm.dispatchEvent(press)) confirm.blur()
  await new Promise((resolve) => setTimeout(resolve))
  confirm.click()
  await expect.poll(() => onRemoved).toHaveBeenCalledExactlyOnceWith('1')
})
