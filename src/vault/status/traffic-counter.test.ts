/*
 * Drives the counter with a storage in memory, fake timers and reports whose answers the tests
 * control. Totals are read from what was saved, so each check covers the delayed save as well.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TrafficCounter } from './traffic-counter'

function counterWith(report: (totals: object) => Promise<boolean>) {
  let stored = { uploadBytes: 0, downloadBytes: 0 }
  const storage = {
    // Copies in both directions keep the counter's changes in place from showing before it saves.
    load: () => ({ ...stored }),
    save: (totals: typeof stored) => (stored = { ...totals }),
  }
  const counter = new TrafficCounter(storage, report)
  const pending = () => {
    // Fires the delayed save, if one is waiting.
    vi.runOnlyPendingTimers()
    return [stored.uploadBytes, stored.downloadBytes]
  }
  return { counter, pending }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('counts whole bytes and nothing that is no size', () => {
  const { counter, pending } = counterWith(async () => true)
  for (const bytes of [0, -3, Number.NaN, Number.POSITIVE_INFINITY, 2.9])
    counter.recordUpload(bytes)
  counter.recordDownload(7)
  expect(pending()).toEqual([2, 7])
})

test('a report that fails changes nothing; an acknowledged one leaves what came meanwhile', async () => {
  const report = vi.fn(async () => false)
  const { counter, pending } = counterWith(report)
  counter.recordUpload(1000)
  await counter.flush()
  expect(pending()).toEqual([1000, 0])

  report.mockImplementation(async () => {
    counter.recordUpload(500)
    return true
  })
  // Both calls share one report, so with the failed one before there are two in all. Of 1500
  // bytes, the 1000 reported are taken off.
  await Promise.all([counter.flush(), counter.flush()])
  expect(report).toHaveBeenCalledTimes(2)
  expect(pending()).toEqual([500, 0])
})

test('the bytes of an account that signed out are not charged to the next', async () => {
  // `flush` calls the report before it first waits, so the real resolver is in place by the time
  // `acknowledge` is called.
  let acknowledge = (_: boolean) => {}
  const { counter, pending } = counterWith(() => new Promise((resolve) => (acknowledge = resolve)))
  counter.recordUpload(1000)
  const lateReport = counter.flush()
  counter.discard()
  counter.recordUpload(5)
  // The answer comes after the discard and must leave the 5 new bytes alone.
  acknowledge(true)
  await lateReport
  expect(pending()).toEqual([5, 0])
})
