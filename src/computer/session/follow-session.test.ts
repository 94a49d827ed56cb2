import { expect, it, vi } from 'vitest'
import { expectSessionView, readCatalog } from '../link/harness-answers'
import type { HarnessListener } from '../link/harness-client'
import { type ComputerCore, createComputerStore } from '../screen/computer-core'
import { followSession } from './follow-session'

const before = { session: { id: 's', revision: 5 }, revision: 5 }
const asking = {
  session: { id: 's', revision: 7, occupancy: { state: 'running', turnId: 't' } },
  revision: 7,
  activeTurn: { turnId: 't', pendingPermission: { id: 'p' } },
}

/** A session that waits for a permission, on a computer that answers with this view of it. */
function follow(answer: object) {
  let listener: HarnessListener = {}
  const openSession = vi.fn(async () => expectSessionView(answer))
  const subscribe = (added: HarnessListener) => {
    listener = added
  }
  const harness = { openSession, subscribe } as unknown as ComputerCore['harness']
  const store = createComputerStore()
  const catalog = readCatalog({ hostDeviceId: 'studio', sessions: [asking.session] })!
  store.set({ openSessionId: 's', catalog, view: expectSessionView(asking) })
  followSession({ store, harness })
  const receiveLateView = () => listener.session?.(expectSessionView(before))
  return { store, openSession, receiveLateView }
}

it('a question comes back, however many older views of its session arrive after it', async () => {
  const { store, receiveLateView } = follow(asking)
  for (let count = 0; count < 2; count++) {
    receiveLateView()
    expect(store.get().permission).toBeNull()
    await vi.waitFor(() => expect(store.get().permission?.request.id).toBe('p'))
  }
})

it('a computer whose views lag behind its list of tasks is not asked again and again', async () => {
  const { openSession, receiveLateView } = follow(before)
  receiveLateView()
  await vi.waitFor(() => expect(openSession).toHaveBeenCalled())
  await Promise.resolve()
  receiveLateView()
  expect(openSession).toHaveBeenCalledOnce()
})
