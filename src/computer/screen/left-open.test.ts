/*
 * Plays several page loads against one `Map` that stands in for `sessionStorage`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

const stored = new Map<string, string>()
beforeEach(() =>
  vi.stubGlobal('sessionStorage', {
    // The real storage gives null for an absent key, too.
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  }),
)
afterEach(() => vi.unstubAllGlobals())

const startPage = () => {
  // Each import after a reset has its own `latest`, still undefined, so it must read the storage,
  // whereas `first` keeps answering from memory.
  vi.resetModules()
  return import('./left-open')
}

test('a draft outlives the page, one that holds a key only the look elsewhere', async () => {
  const left = { account: 'u1', isOpen: true, outbox: [] }
  const secret = `api_key = "${'aB3dE6gH9jK2mN5pQ8sT'}"`
  const first = await startPage()
  first.keepLeftOpen({ ...left, draft: 'Hello' })
  expect((await startPage()).readLeftOpen()).toMatchObject({ ...left, draft: 'Hello' })

  first.keepLeftOpen({ ...left, draft: secret })
  expect(first.readLeftOpen()?.draft).toBe(secret)
  expect((await startPage()).readLeftOpen()).toMatchObject({ ...left, draft: '' })
  expect([...stored.values()].join()).not.toContain('aB3d')
})
