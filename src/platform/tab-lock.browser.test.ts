import { expect, it, vi } from 'vitest'
import { createTabLock } from './tab-lock'

/** Whether the tab has the app, and whether it says that another one has it. */
function openTab(lost = vi.fn()) {
  const lock = createTabLock(lost)
  const [held, elsewhere] = [vi.fn(), vi.fn()]
  void lock.hold(elsewhere).then(held)
  return { lock, held, elsewhere, lost }
}

/** The next tab gets its lock only while it asks who has it. */
function slowDownBrowser() {
  const { locks } = navigator
  const { request, query } = locks
  let give = () => {}
  const given = new Promise<void>((resolve) => (give = resolve))
  vi.spyOn(locks, 'request').mockImplementationOnce(async (...asked: unknown[]) => {
    await given
    return Reflect.apply(request, locks, asked)
  })
  vi.spyOn(locks, 'query').mockImplementationOnce(async () => {
    give()
    for (;;) {
      const known = await Reflect.apply(query, locks, [])
      if (known.held?.length) return known
    }
  })
}

it('lets one tab hold the app, and hands it over once that tab has written', async () => {
  slowDownBrowser()
  const first = openTab()
  await expect.poll(() => first.held).toHaveBeenCalled()
  const written: string[] = []
  first.lock.beforeHandover(async () => {
    await new Promise((resolve) => setTimeout(resolve, 50))
    written.push('the last note')
  })
  const second = openTab()
  await expect.poll(() => second.elsewhere).toHaveBeenCalledOnce()
  expect([first.elsewhere.mock.calls, second.held.mock.calls]).toEqual([[], []])

  await second.lock.takeOver()
  await expect.poll(() => second.held).toHaveBeenCalled()
  expect(written).toEqual(['the last note'])
  await expect.poll(() => first.lost).toHaveBeenCalledOnce()

  // The second tab now hangs, so the lock is taken from it.
  second.lock.beforeHandover(() => new Promise(() => undefined))
  const third = openTab()
  const before = performance.now()
  await third.lock.takeOver()
  await expect.poll(() => third.held).toHaveBeenCalled()
  expect(performance.now() - before).toBeGreaterThan(2900)
  await expect.poll(() => second.lost).toHaveBeenCalledOnce()

  // A tab that waits goes on by itself once the app is closed elsewhere.
  const fourth = openTab()
  await expect.poll(() => fourth.elsewhere).toHaveBeenCalled()
  third.lock.beforeHandover(async () => {})
  new BroadcastChannel('orbel-open-tab').postMessage('as a closed tab lets go')
  await expect.poll(() => fourth.held).toHaveBeenCalled()
})
