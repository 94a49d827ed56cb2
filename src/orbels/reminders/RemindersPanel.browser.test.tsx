import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { TimerListEntry } from '@/api/orbels/cloud-timers'
import { renderWithClient } from '../render-with-client'
import { RemindersPanel } from './RemindersPanel'

afterEach(() => vi.useRealTimers())

const timer = {
  id: 't1',
  name: 'Water the plants',
  schedule: { type: 'daily', timeOfDay: '08:00' },
  enabled: true,
  orbel: { id: 'ada', name: 'Ada', homeSessionId: 'h1', timersEnabled: true },
} as TimerListEntry

test('what is to come stands above what is over', async () => {
  const over = { ...timer, enabled: false, schedule: { type: 'once' }, lastRunAt: '2026-10-06' }
  const timers = [{ ...over, name: 'June' }, { ...over, name: 'July' }, timer]
  const client = {
    listCloudTimers: async () => timers.map((entry, id) => ({ ...entry, id: `${id}` })),
  }
  await renderWithClient(client, <RemindersPanel onOpenChat={() => {}} />)
  const names = () =>
    page
      .getByRole('listitem')
      .elements()
      .map((item) => item.textContent)
  await expect
    .poll(names)
    .toEqual(['Water the plants', 'July', 'June'].map((name) => expect.stringContaining(name)))
})

test('why a reminder could not be changed can be read, until the list is loaded again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const client = {
    listCloudTimers: async () => Array.from('0123456789', (id) => ({ ...timer, id })),
    setCloudTimerEnabled: () => Promise.reject(new Error('Out of ink')),
  }
  await renderWithClient(client, <RemindersPanel onOpenChat={() => {}} />)
  const pause = page.getByRole('button', { name: 'Pause' }).last()
  await expect.element(pause).toBeVisible()
  await vi.advanceTimersByTimeAsync(29_000)
  await pause.click()
  const failure = page.getByRole('alert')
  await expect.element(failure).toHaveTextContent('Out of ink')
  await expect.element(failure).toBeInViewport({ ratio: 1 })
  await vi.advanceTimersByTimeAsync(29_000)
  await expect.element(failure).toBeVisible()
  await vi.advanceTimersByTimeAsync(1000)
  await expect.element(failure).not.toBeInTheDocument()
})
