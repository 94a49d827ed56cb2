import { afterEach, expect, it, vi } from 'vitest'
import { whileStorageOpens } from './storage-wait'

afterEach(() => void vi.useRealTimers())

it('says what helps while the storage does not open, and no longer than that', async () => {
  vi.useFakeTimers()
  document.body.innerHTML = '<div class="m-start"></div>'
  let open = (_storage: string) => {}
  const opening = whileStorageOpens(
    new Promise<string>((resolve) => {
      open = resolve
    }),
  )
  expect(document.body.textContent).toBe('')
  vi.advanceTimersByTime(10_000)
  expect(document.body.textContent).toContain('open Orbel in a new one')
  open('storage')
  expect(await opening).toBe('storage')
  expect(document.body.textContent).toBe('')
  await expect(whileStorageOpens(Promise.reject(new Error('blocked')))).rejects.toThrow('blocked')
  expect(document.body.textContent).toContain('open Orbel in a new one')
})
