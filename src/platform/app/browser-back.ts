/** The state of an entry that stands for something to close: how many of them lie up to it. */
interface BackEntry {
  backSteps: number
}

const position = () => (history.state as BackEntry | null)?.backSteps ?? 0

let wanted = 0
let lastPosition = 0
/** The page itself is going back to the entry that it was opened with. */
let isTidying = false

/**
 * Lets the browser's Back close what is open in the page, by as many entries in its history. They
 * come when something opens, never after a Back: browsers pass over entries that no touch led to.
 */
export function keepBackSteps(count: number): void {
  wanted = count
  // One screen may close and the next open in the same moment.
  queueMicrotask(settle)
}

function settle(): void {
  if (isTidying) return
  if (wanted === 0 && position() > 0) {
    isTidying = true
    history.go(-position())
  }
  for (let step = position() + 1; step <= wanted; step++) {
    history.pushState({ backSteps: step } satisfies BackEntry, '')
  }
  lastPosition = position()
}

export function onBrowserBack(listener: () => void): () => void {
  const onPopState = () => {
    const wentBack = position() < lastPosition
    lastPosition = position()
    if (wentBack && !isTidying) {
      listener()
      return
    }
    isTidying = false
    settle()
  }
  window.addEventListener('popstate', onPopState)
  return () => window.removeEventListener('popstate', onPopState)
}
