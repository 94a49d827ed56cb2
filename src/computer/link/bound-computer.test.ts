import { expect, test, vi } from 'vitest'
import { BoundComputer } from './bound-computer'
import type { HarnessLink } from './harness-link'
import type { CatalogPatch } from './harness-records'

const patch = (catalogEpoch: number, title: string) =>
  ({ catalogEpoch, upsertSessions: [{ id: 'task', title }] }) as CatalogPatch

test('news of a computer outlives an older answer to its binding, whichever comes first', async () => {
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
  const told = (catalogEpoch: number, title: string) => {
    const sessions = [{ id: 'task', title }]
    return { deviceId: 'studio', catalog: { catalogEpoch, sessions } }
  }
  answer({ payload: told(7, 'Told') })
  expect(await bound).toMatchObject({ catalogEpoch: 8, sessions: [{ title: 'New' }] })

  // The line had broken, and the relay was asked twice.
  computer.receiveLateBinding(told(9, 'Newest'))
  computer.receiveLateBinding(told(7, 'Told'))
  expect(computer.catalog).toMatchObject({ catalogEpoch: 9, sessions: [{ title: 'Newest' }] })
})
