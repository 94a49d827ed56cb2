import { useRef, useSyncExternalStore } from 'react'
import { Listeners } from './listeners'

type Change<State> = Partial<State> | ((state: State) => Partial<State>)

/**
 * State that several hooks share and that listeners, timers and animation frames read between two
 * renders: a change counts at once, not only when React has drawn it.
 */
export interface Store<State> {
  get: () => State
  set: (change: Change<State>) => void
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
