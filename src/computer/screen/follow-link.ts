/*
 * Turns the link's events into store changes and counts losses to decide when to give up.
 * `catalog` and `hostOffline` reset the count; `status` raises it when the link drops to offline
 * while a catalog is known and no session is open.
 */
import { modelChoice } from '../sending/composer-state'
import type { ComputerCore } from './computer-core'

/** So many losses in a row, with nothing open, and the screen gives up. */
const MAX_LOSSES = 5

interface LinkFollowing {
  onPasswordSettled: () => void
  /** The computer can't be reached. */
  onAbandoned: () => void
}

/** Keeps what the user sees of the link and the computers. Returns how to stop. */
export function followLink(
  { harness, store, composer }: Pick<ComputerCore, 'harness' | 'store' | 'composer'>,
  { onPasswordSettled, onAbandoned }: LinkFollowing,
): () => void {
  return harness.subscribe({
    presence: (hosts) =>
      store.set({ hosts, knowsComputers: true, ...(hosts.length > 0 && { errorText: null }) }),
    catalog(catalog) {
      store.set({
        catalog,
        isComputerOffline: false,
        isOfflineSheetOpen: false,
        errorText: null,
        losses: 0,
        isAbandoned: false,
      })
      // The new catalog may lack the chosen model or effort, so the choice is fitted to it.
      composer.set((chosen) => modelChoice(catalog, chosen))
    },
    error: (errorText) => store.set({ errorText }),
    hostOffline: () => store.set({ isComputerOffline: true, errorText: null, losses: 0 }),
    passwordSettled: onPasswordSettled,
    status(linkStatus) {
      // Read before the writes below, so that a repeated 'offline' can be told from a fresh drop
      // and is not counted twice.
      const before = store.get()
      store.set({ linkStatus, ...(linkStatus !== 'online' && { knowsComputers: false }) })
      if (linkStatus === 'online') {
        store.set({ isLinkLost: false })
        if (before.catalog && !before.isComputerOffline)
          store.set({ losses: 0, isAbandoned: false })
      }
      if (linkStatus !== 'offline' || before.linkStatus === 'offline') return
      store.set({ isLinkLost: true })
      const { openSessionId, catalog, isAbandoned } = before
      if (openSessionId || !catalog || isAbandoned) return
      // With 4 losses before, this gives 5: the state becomes abandoned and `onAbandoned` is
      // called. The next drop returns above.
      const losses = before.losses + 1
      store.set({ losses, isAbandoned: losses >= MAX_LOSSES })
      if (losses >= MAX_LOSSES) onAbandoned()
    },
  })
}
