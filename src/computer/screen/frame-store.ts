import { Listeners } from '@/foundation/state/listeners'
import { createStore, type Store } from '@/foundation/state/store'

/** A store for what may change hundreds of times between two frames. */
export interface FrameStore<State> extends Store<State> {
  /** Counts at once, as any change, but listeners hear of it with the next frame, or with the next `set`. */
  setForFrame: Store<State>['set']
}

export function createFrameStore<State extends object>(initial: State): FrameStore<State> {
  const { get, set, subscribe } = createStore(initial)
  const listeners = new Listeners()
  let isForFrame = false
  let frame: number | undefined

  const tell = () => {
    if (frame !== undefined) cancelAnimationFrame(frame)
    frame = undefined
    listeners.notify()
  }
  subscribe(() => {
    // A hidden page has no frames.
    if (!isForFrame || globalThis.document?.hidden !== false) tell()
    else frame ??= requestAnimationFrame(tell)
  })
  return {
    get,
    set,
    subscribe: listeners.add,
    setForFrame(change) {
      isForFrame = true
      set(change)
      isForFrame = false
    },
  }
}
