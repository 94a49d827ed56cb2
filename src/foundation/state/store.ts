import { useRef, useSyncExternalStore } from 'react'
import { Listeners } from './listeners'

type Change<Own, State> = Partial<Own> | ((state: State) => Partial<Own>)

/**
 * State that several hooks share and that listeners, timers and animation frames read between two
 * renders: a change counts at once, not only when React has drawn it.
 */
export interface Store<State, Own = State> {
  get: () => State
  /** What is joined from other stores changes only there. */
  set: (change: Change<Own, State>) => void
  subscribe: (listener: () => void) => () => void
}

/** For those who only look. */
export type StoreView<State> = Pick<Store<State>, 'get' | 'subscribe'>

export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial
  const listeners = new Listeners()
  return {
    get: () => state,
    set(change) {
      const changes = typeof change === 'function' ? change(state) : change
      const names = Object.keys(changes) as (keyof State)[]
      if (names.every((name) => Object.is(changes[name], state[name]))) return
      state = { ...state, ...changes }
      listeners.notify()
    },
    subscribe: listeners.add,
  }
}

/** Shows a store's state together with what another one owns, so that neither needs a copy. */
export function joinStores<State extends object, Own, Other extends object>(
  store: Store<State, Own>,
  other: StoreView<Other>,
): Store<State & Other, Own> {
  let last: { state: State; shown: Other; joined: State & Other } | undefined
  const get = () => {
    const state = store.get()
    const shown = other.get()
    if (last?.state !== state || last.shown !== shown) {
      last = { state, shown, joined: { ...state, ...shown } }
    }
    return last.joined
  }
  return {
    get,
    set: (change) => store.set(typeof change === 'function' ? () => change(get()) : change),
    subscribe(listener) {
      const stops = [store.subscribe(listener), other.subscribe(listener)]
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}

/** The part of the state that a component shows; it renders again only when that part changes. */
export function useStore<State, Part>(
  store: StoreView<State>,
  select: (state: State) => Part,
): Part {
  return useSyncExternalStore(store.subscribe, () => select(store.get()))
}

/** A store that lives as long as the component. */
export function useOwnStore<State extends object>(initial: () => State): Store<State> {
  const store = useRef<Store<State>>(undefined)
  store.current ??= createStore(initial())
  return store.current
}
