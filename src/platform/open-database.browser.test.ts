import { expect, it, vi } from 'vitest'
import { whenStaying } from './open-database'

it('tells a request that was cut off by leaving the page from one that failed', async () => {
  vi.useFakeTimers()
  const hasFailed = vi.fn()
  void whenStaying().then(hasFailed)
  await vi.advanceTimersByTimeAsync(1000)
  // Only now has the next page answered.
  window.dispatchEvent(new Event('pagehide'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(hasFailed).not.toHaveBeenCalled()

  window.dispatchEvent(new Event('pageshow'))
  await vi.advanceTimersByTimeAsync(0)
  expect(hasFailed).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
