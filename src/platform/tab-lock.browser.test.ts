import { expect, it, vi } from 'vitest'
import { createTabLock } from './tab-lock'

it('lets one tab hold the app, and hands it over once that tab has written', async () => {
  const [firstLost, secondLost] = [vi.fn(), vi.fn()]
  const first = createTabLock(firstLost)
  const second = createTabLock(secondLost)
  const written: string[] = []
  first.beforeHandover(async () => {
    await new Promise((resolve) => setTimeout(resolve, 50))
    written.push('the last note')
  })

  expect(await first.hold()).toBe(true)
  expect(await second.hold()).toBe(false)
  expect(secondLost).not.toHaveBeenCalled()

  await second.takeOver()
  expect(written).toEqual(['the last note'])
  await vi.waitFor(() => expect(firstLost).toHaveBeenCalledOnce())

  // The second tab now hangs, so the lock is taken from it.
  second.beforeHandover(() => new Promise(() => undefined))
  const before = performance.now()
  await first.takeOver()
  expect(performance.now() - before).toBeGreaterThan(2900)
  await vi.waitFor(() => expect(secondLost).toHaveBeenCalledOnce())
})
