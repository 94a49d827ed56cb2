import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { wasLeft } from './open-database'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('tells a request that was cut off by leaving the page from one that failed', async () => {
  const answer = vi.fn()
  void wasLeft().then(answer)
  await vi.advanceTimersByTimeAsync(1000)
  // Only now has the next page answered.
  window.dispatchEvent(new Event('pagehide'))
  // However long the user is away: timers rest meanwhile.
  await vi.advanceTimersByTimeAsync(1000)
  expect(answer).not.toHaveBeenCalled()
  window.dispatchEvent(new Event('pageshow'))
  await vi.advanceTimersByTimeAsync(0)
  expect(answer).toHaveBeenCalledWith(true)

  void wasLeft().then(answer)
  // Every page is shown once without having been left.
  window.dispatchEvent(new Event('pageshow'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(answer).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(answer).toHaveBeenLastCalledWith(false)
})
