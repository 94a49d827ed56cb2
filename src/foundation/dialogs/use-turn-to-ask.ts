import { useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { Listeners } from '../state/listeners'

const asking: object[] = []
const listeners = new Listeners()

/**
 * For dialogs that come by themselves, several of them after a sign-in: each waits until those
 * before it are closed. Says whether this one may show.
 */
export function useTurnToAsk(hasToAsk: boolean): boolean {
  const [asker] = useState(() => ({}))
  useLayoutEffect(() => {
    if (!hasToAsk) return
    asking.push(asker)
    listeners.notify()
    return () => {
      asking.splice(asking.indexOf(asker), 1)
      listeners.notify()
    }
  }, [asker, hasToAsk])
  return useSyncExternalStore(listeners.add, () => asking[0] === asker)
}
