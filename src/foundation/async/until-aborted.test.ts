import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { abortableSleep } from './until-aborted'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('a sleep ends with its time or its signal, and leaves no timer', async () => {
  const owner = new AbortController()
  const slept = abortableSleep(1000, owner.signal)
  await vi.advanceTimersByTimeAsync(1000)
  await slept

  const cut = abortableSleep(1000, owner.signal)
  owner.abort()
  await expect(cut).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' })
  await expect(abortableSleep(1000, owner.signal)).rejects.toMatchObject({ name: 'AbortError' })
  expect(vi.getTimerCount()).toBe(0)
})
