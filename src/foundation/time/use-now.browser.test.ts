import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useNow } from './use-now'

afterEach(() => vi.useRealTimers())

const readClock = () => renderHook(() => useNow(60_000))

test('readers share one clock, which stands while nobody reads it and is right when they return', async () => {
  vi.useFakeTimers({ now: 1_000_000, toFake: ['setInterval', 'clearInterval', 'Date'] })
  const first = await readClock()
  const second = await readClock()
  expect(vi.getTimerCount()).toBe(1)
  await first.act(() => {
    vi.advanceTimersByTime(60_000)
  })
  expect([first.result.current, second.result.current]).toEqual([1_060_000, 1_060_000])

  await first.unmount()
  await second.unmount()
  expect(vi.getTimerCount()).toBe(0)
  vi.advanceTimersByTime(300_000)
  expect((await readClock()).result.current).toBe(1_360_000)
})

test('the time is right as soon as a phone wakes whose timers have stood still', async () => {
  vi.useFakeTimers({ now: 2_000_000, toFake: ['setInterval', 'clearInterval', 'Date'] })
  const reader = await readClock()
  vi.setSystemTime(90_000_000)
  await reader.act(() => {
    document.dispatchEvent(new Event('visibilitychange'))
  })
  expect(reader.result.current).toBe(90_000_000)
})
