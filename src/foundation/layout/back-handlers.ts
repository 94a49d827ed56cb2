import { createContext, useContext, useLayoutEffect } from 'react'
import { useLatest } from '../async/use-latest'
import { Listeners } from '../state/listeners'

/** Answers true when it consumed Back. */
type BackHandler = () => boolean

const screenHandlers: BackHandler[] = []
const overlayHandlers: BackHandler[] = []
const changes = new Listeners()

function push(stack: BackHandler[], handler: BackHandler): () => void {
  stack.push(handler)
  changes.notify()
  return () => {
    const index = stack.lastIndexOf(handler)
    if (index >= 0) stack.splice(index, 1)
    changes.notify()
  }
}

export const countBackHandlers = () => screenHandlers.length + overlayHandlers.length

export const onBackHandlersChange = changes.add

/** Asks the handler whenever the user goes back, before all earlier ones. Returns its remover. */
export const pushBackHandler = (handler: BackHandler) => push(screenHandlers, handler)

/** For what covers the screens: asked before any of theirs, also those pushed later beneath it. */
export const pushOverlayBackHandler = (handler: BackHandler) => push(overlayHandlers, handler)

/** Asks the newest handler first; true when one consumed Back. */
export const runBackHandlers = (): boolean =>
  [...screenHandlers, ...overlayHandlers].reverse().some((handler) => handler())

/** The shell tells each pane whether it is the active one. */
export const ActivePaneContext = createContext(true)

/**
 * What Back does in a screen, while there is something to do and its pane is the active one.
 * `steps` says how many times in a row.
 */
export function useBackHandler(goBack: (() => void) | undefined, steps = 1): void {
  const latest = useLatest(goBack)
  const holds = useContext(ActivePaneContext) && goBack !== undefined
  // Together with what the user sees: a quick second Back must not meet the handler of what is gone.
  useLayoutEffect(() => {
    if (!holds) return
    const goBackOnce = () => {
      latest.current?.()
      return true
    }
    const removers = Array.from({ length: steps }, () => pushBackHandler(goBackOnce))
    return () => {
      for (const remove of removers) remove()
    }
  }, [holds, steps, latest])
}
