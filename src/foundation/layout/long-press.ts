interface LongPressOptions {
  afterMs: number
  /** A finger that travels further than this, sideways or up and down, is not pressing. */
  tolerancePx: number
  onLongPress: () => void
}

/** A phone that was busy hears only then that the finger has long gone: a tap is no long press. */
const HEARING_MS = 100

/**
 * For the event with which a finger or the main mouse button comes down: acts when it rests where it
 * is, for so long or until the phone itself asks for a context menu. Returns the way to call that off.
 */
export function awaitLongPress(down: PointerEvent, options: LongPressOptions): () => void {
  const { pointerId, pointerType, target, clientX, clientY } = down
  if (down.button !== 0) return () => {}
  const waiting = new AbortController()
  const { signal } = waiting
  const callOff = () => waiting.abort()

  const act = () => {
    callOff()
    // What was pressed may have gone meanwhile.
    if (!(target instanceof Node && target.isConnected)) return
    swallowTap(down)
    options.onLongPress()
  }
  let timer = setTimeout(() => {
    timer = setTimeout(act, HEARING_MS)
  }, options.afterMs - HEARING_MS)
  signal.addEventListener('abort', () => clearTimeout(timer))

  followPointer(pointerId, signal, (event) => {
    const travel = Math.max(Math.abs(event.clientX - clientX), Math.abs(event.clientY - clientY))
    if (event.type !== 'pointermove' || travel > options.tolerancePx) callOff()
  })
  const whileWaiting = { capture: true, signal }
  window.addEventListener('pointerdown', callOff, whileWaiting)
  window.addEventListener(
    'contextmenu',
    (event) => {
      if (pointerType === 'mouse') return callOff()
      swallow(event)
      act()
    },
    whileWaiting,
  )
  return callOff
}

/** The click that some phones send after a long press has come by then. */
const LATE_CLICK_MS = 50

/**
 * The tap with which a browser ends a long press or a drag, and the context menu that it asks for
 * meanwhile, are not meant for what lies below the finger by then.
 */
export function swallowTap({ pointerId, target }: PointerEvent): void {
  const gesture = new AbortController()
  const { signal } = gesture
  const end = () => gesture.abort()
  for (const type of ['click', 'contextmenu']) {
    window.addEventListener(type, swallow, { capture: true, signal })
  }
  // Else the press that comes before the click closes the menu that has opened.
  target?.addEventListener('touchend', endWithoutTap, { passive: false, signal })
  window.addEventListener('pointerdown', end, { capture: true, signal })
  followPointer(pointerId, signal, ({ type }) => {
    if (type !== 'pointermove') setTimeout(end, LATE_CLICK_MS)
  })
}

/** One that has scrolled can't be changed any more, and ends without a tap anyway. */
const endWithoutTap = (event: Event) => event.cancelable && event.preventDefault()

function swallow(event: Event): void {
  event.preventDefault()
  event.stopPropagation()
}

/** Tells of every movement of a finger and of its release, wherever on the page that is. */
export function followPointer(
  pointerId: number,
  signal: AbortSignal,
  react: (event: PointerEvent) => void,
): void {
  for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) {
    window.addEventListener(
      type,
      (event) => {
        if (event.pointerId === pointerId) react(event)
      },
      { capture: true, signal },
    )
  }
}
