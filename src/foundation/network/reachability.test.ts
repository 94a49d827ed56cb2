import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  NetworkReachabilityMonitor,
  type NetworkStatusState,
  type Reachability,
} from './reachability'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/** Online, with its first look done. */
async function openMonitor() {
  let reachability: Reachability = 'online'
  let tell = (_: Reachability) => {}
  const told: NetworkStatusState[] = []
  const monitor = new NetworkReachabilityMonitor({
    probe: async () => reachability,
    follow(onChange) {
      tell = onChange
      return () => {}
    },
    bannerDelayMs: 1500,
    recheckMs: 8000,
  })
  monitor.subscribe((state) => told.push(state))
  await vi.advanceTimersByTimeAsync(0)
  return {
    monitor,
    told,
    become: (next: Reachability, silently = false) => {
      reachability = next
      if (!silently) tell(next)
    },
  }
}

test('a short interruption never shows the banner', async () => {
  const { told, become } = await openMonitor()
  become('offline')
  await vi.advanceTimersByTimeAsync(1000)
  become('online')
  await vi.advanceTimersByTimeAsync(5000)
  expect(told.map((state) => state.reachability)).toEqual([
    'unknown',
    'online',
    'offline',
    'online',
  ])
  expect(told.some((state) => state.showBanner)).toBe(false)
})

test('the banner comes after 1.5 s offline, however often offline is told, and goes at once', async () => {
  const { monitor, become } = await openMonitor()
  become('offline')
  await vi.advanceTimersByTimeAsync(1400)
  become('offline')
  expect(monitor.getState().showBanner).toBe(false)
  await vi.advanceTimersByTimeAsync(100)
  expect(monitor.getState().showBanner).toBe(true)
  become('online')
  expect(monitor.getState().showBanner).toBe(false)
})

test('a change that nothing tells of is noticed at the next look', async () => {
  const { monitor, become } = await openMonitor()
  become('offline', true)
  await vi.advanceTimersByTimeAsync(8000)
  expect(monitor.getState().reachability).toBe('offline')
  monitor.stop()
  expect(vi.getTimerCount()).toBe(0)
})
