import { expect, test, vi } from 'vitest'
import { BoundComputer } from './bound-computer'
import type { HarnessLink } from './harness-link'
import type { CatalogPatch } from './harness-records'

const patch = (catalogEpoch: number, title: string) =>
  ({ catalogEpoch, upsertSessions: [{ id: 'task', title }] }) as CatalogPatch

test('news that overtakes the answer to a binding outlives it', async () => {
  let answer = (_: unknown): void => undefined
  const request = () => new Promise((resolve) => (answer = resolve))
  const repeatLost = vi.fn()
  const auth = { deviceId: 'phone' }
  const link = { isLive: true, auth, request, repeatLost } as unknown as HarnessLink
  const events = { onPresence: vi.fn(), onCatalog: vi.fn(), onOffline: vi.fn(), onBound: vi.fn() }
  const computer = new BoundComputer(link, { ...events, onPasswordSettled: vi.fn() })

  const bound = computer.bind('studio')
  computer.takePatch(patch(6, 'Old'))
  computer.takePatch(patch(8, 'New'))
  const catalog = { catalogEpoch: 7, sessions: [{ id: 'task', title: 'Told' }] }
  answer({ payload: { deviceId: 'studio', catalog } })
  expect(await bound).toMatchObject({ catalogEpoch: 8, sessions: [{ title: 'New' }] })
})
