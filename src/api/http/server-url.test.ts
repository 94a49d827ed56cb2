import { expect, it } from 'vitest'
import { jitteredBackoffMs } from './backoff'
import { joinServerUrl, serverSocketUrl } from './server-url'

it('joins a path without doubling slashes', () => {
  expect(joinServerUrl('https://a.example//', '/api/x')).toBe('https://a.example/api/x')
  expect(joinServerUrl('https://a.example/base', '/api/x')).toBe('https://a.example/base/api/x')
})

it.each([
  ['https://a.example', 'wss://a.example/push'],
  ['https://a.example/some/page?query#part', 'wss://a.example/push'],
  ['http://localhost:3000', 'ws://localhost:3002/push'],
  ['http://localhost:13000', 'ws://localhost:13002/push'],
  ['https://a.example:13010/app', 'wss://a.example:13012/push'],
  ['http://127.0.0.1:8787/', 'ws://127.0.0.1:8787/push'],
])('%s has its sockets at %s', (webUrl, socketUrl) => {
  expect(serverSocketUrl(webUrl, '/push').href).toBe(socketUrl)
})

it('backs off longer each time, up to the limit', () => {
  const delays = (random: number) =>
    [-1, 0, 1, 4, 5, 2000].map((attempt) => jitteredBackoffMs(attempt, 1000, 30_000, () => random))
  expect(delays(0)).toEqual([800, 800, 1600, 12_800, 24_000, 24_000])
  expect(delays(0.5)).toEqual([1000, 1000, 2000, 16_000, 30_000, 30_000])
  expect(delays(0.999)).toEqual([1200, 1200, 2399, 19_194, 30_000, 30_000])
})
