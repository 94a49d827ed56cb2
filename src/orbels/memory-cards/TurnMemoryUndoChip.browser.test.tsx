import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { MemoryCardApiError, type MemoryCardEvent } from '@/api/memory/memory-cards'
import { renderWithClient } from '../render-with-client'
import { TurnMemoryUndoChip } from './TurnMemoryUndoChip'

const event = (id: string, undoable: boolean): MemoryCardEvent => ({
  id,
  action: 'add',
  createdAt: '',
  content: `Fact ${id}`,
  undoable,
})

afterEach(() => void vi.restoreAllMocks())

async function undo(events: MemoryCardEvent[], failures: Record<string, number> = {}) {
  const question = vi.spyOn(window, 'confirm').mockReturnValue(true)
  const undone: string[] = []
  const client = {
    listMemoryCardTurnEvents: async () => events,
    async undoMemoryCardEvent(id: string) {
      undone.push(id)
      const status = failures[id]
      if (status !== undefined) throw new MemoryCardApiError('Not undone', status)
    },
  }
  await renderWithClient(client, <TurnMemoryUndoChip sessionId="chat" messageId="reply" />)
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => question).toHaveBeenCalledOnce()
  return { asked: question.mock.calls[0]![0], undone }
}

test('of three changes only the one that still stands is taken back', async () => {
  const { asked, undone } = await undo([event('1', false), event('2', true), event('3', false)])
  expect(asked).toContain('1 change will be undone, including “Fact 2”.')
  await expect.element(page.getByText('Memory changes undone.')).toBeVisible()
  expect(undone).toEqual(['2'])
})

test('the newest change goes first, and one success is enough', async () => {
  const { undone } = await undo([event('1', true), event('2', true)], { 2: 409 })
  await expect.element(page.getByText('Memory changes undone.')).toBeVisible()
  expect(undone).toEqual(['2', '1'])
})

test.each([
  ['was overwritten meanwhile', 409, 'There was nothing to undo.'],
  ['could not be taken back offline', 0, "Couldn't undo the changes."],
])('a change that %s is told as that', async (_, status, text) => {
  await undo([event('1', true)], { 1: status })
  await expect.element(page.getByText(text)).toBeVisible()
})

test('who changes their mind can undo later', async () => {
  const question = vi.spyOn(window, 'confirm').mockReturnValue(false)
  await renderWithClient(
    { listMemoryCardTurnEvents: async () => [event('1', true)] },
    <TurnMemoryUndoChip sessionId="chat" messageId="reply" />,
  )
  const undo = page.getByRole('button', { name: 'Undo' })
  await undo.click()
  await expect.poll(() => question).toHaveBeenCalledOnce()
  await expect.element(undo).toBeEnabled()
})

test('a reply that changed nothing says so', async () => {
  const { asked } = await undo([])
  expect(asked).toContain('1 change will be undone.')
  await expect.element(page.getByText('There was nothing to undo.')).toBeVisible()
})
