import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WritePace } from './write-pace'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const taking = (ms: number) => vi.fn(() => new Promise<void>((end) => setTimeout(end, ms)))

it('rests after a write, the longer it took, but not when somebody waits for the end', async () => {
  const pace = new WritePace()
  const first = pace.write(taking(100))
  await vi.advanceTimersByTimeAsync(100)
  await first

  const second = taking(100)
  const writing = pace.write(second)
  await vi.advanceTimersByTimeAsync(399)
  expect(second).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(second).toHaveBeenCalled()

  const third = vi.fn(async () => {})
  const all = pace.hurry(writing.then(() => pace.write(third)))
  await vi.advanceTimersByTimeAsync(100)
  expect(third).toHaveBeenCalled()
  await all
})

it('rests no longer because the clock was set back', async () => {
  const pace = new WritePace(1000)
  await pace.write(async () => {})
  vi.setSystemTime(Date.now() - 3_600_000)
  const next = vi.fn(async () => {})
  const writing = pace.write(next)
  await vi.advanceTimersByTimeAsync(999)
  expect(next).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  await writing
  expect(next).toHaveBeenCalled()
})

it('waits for more to write only as long as more may come', async () => {
  const pace = new WritePace(1000)
  await Promise.all([pace.write(taking(100)), vi.advanceTimersByTimeAsync(100)])
  const next = vi.fn(async () => {})
  void pace.write(next)
  await vi.advanceTimersByTimeAsync(100)
  pace.complete()
  await vi.advanceTimersByTimeAsync(299)
  expect(next).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(next).toHaveBeenCalled()
})
