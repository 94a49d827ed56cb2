import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { systemClock } from '../clock'
import { SyncSchedule } from './schedule'

const startCycle = vi.fn()
let isActive = false
let schedule: SyncSchedule

beforeEach(() => {
  vi.useFakeTimers()
  startCycle.mockClear()
  isActive = false
  schedule = new SyncSchedule(systemClock, { isActive: () => isActive, startCycle })
})

afterEach(() => {
  vi.useRealTimers()
})

it('starts one cycle two seconds after a burst of edits', () => {
  for (let edits = 0; edits < 10; edits += 1) {
    schedule.afterEdit()
    vi.advanceTimersByTime(500)
  }
  vi.advanceTimersByTime(1_499)
  expect(startCycle).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(startCycle).toHaveBeenCalledOnce()
})

it('keeps a second between the starts that the user asks for', () => {
  schedule.now()
  vi.advanceTimersByTime(300)
  schedule.now()
  schedule.now()
  vi.advanceTimersByTime(699)
  expect(startCycle).toHaveBeenCalledOnce()
  vi.advanceTimersByTime(1)
  expect(startCycle).toHaveBeenCalledTimes(2)
})

it('lets nobody wait because the clock was set back', () => {
  schedule.now()
  vi.setSystemTime(Date.now() - 3_600_000)
  schedule.now()
  vi.advanceTimersByTime(1_000)
  expect(startCycle).toHaveBeenCalledTimes(2)
})

it('starts a cycle every minute, every five seconds while a folder is open, and none once stopped', () => {
  schedule.restart()
  vi.advanceTimersByTime(120_000)
  expect(startCycle).toHaveBeenCalledTimes(2)
  isActive = true
  schedule.restart()
  vi.advanceTimersByTime(10_000)
  expect(startCycle).toHaveBeenCalledTimes(4)
  schedule.afterEdit()
  schedule.stop()
  vi.advanceTimersByTime(600_000)
  expect(startCycle).toHaveBeenCalledTimes(4)
})
