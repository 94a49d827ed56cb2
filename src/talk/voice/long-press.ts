const VOICE_HOLD_DELAY_MS = 420
const MAX_TRAVEL_PX = 18

interface LongPressOptions {
  mayBegin: () => boolean
  onLongPress: (pointer: HeldPointer) => void
}

const holdsText = (element: HTMLElement) =>
  element instanceof HTMLTextAreaElement && element.value.trim() !== ''

/** Follows presses on a field until the returned function is called. Taps stay what they are. */
export function bindLongPress(
  element: HTMLElement,
  { mayBegin, onLongPress }: LongPressOptions,
): () => void {
  const binding = new AbortController()
  let press: AbortController | undefined
  let wasLong = false

  const onPointerDown = ({ pointerId, pointerType, button, clientX, clientY }: PointerEvent) => {
    press?.abort()
    wasLong = false
    // In written text a long press places the caret.
    if ((pointerType === 'mouse' && button !== 0) || !mayBegin() || holdsText(element)) return

    const current = new AbortController()
    press = current
    const timer = setTimeout(() => {
      current.abort()
      wasLong = true
      element.blur()
      onLongPress({ pointerId, clientY })
    }, VOICE_HOLD_DELAY_MS)
    current.signal.addEventListener('abort', () => clearTimeout(timer))

    followPointer(pointerId, current.signal, (event) => {
      const travel = Math.max(Math.abs(event.clientX - clientX), Math.abs(event.clientY - clientY))
      if (event.type !== 'pointermove' || travel > MAX_TRAVEL_PX) current.abort()
    })
  }

  const { signal } = binding
  element.addEventListener('pointerdown', onPointerDown, { signal })
  element.addEventListener(
    'click',
    (event) => {
      // The end of a long press is no tap.
      if (wasLong) event.stopPropagation()
      wasLong = false
    },
    { signal, capture: true },
  )
  element.addEventListener(
    'contextmenu',
    (event) => {
      const isPressed = press && !press.signal.aborted
      if (isPressed || wasLong) event.preventDefault()
    },
    { signal },
  )
  element.dataset.holdToTalk = ''
  return () => {
    press?.abort()
    binding.abort()
    delete element.dataset.holdToTalk
  }
}

export interface HeldPointer {
  pointerId: number
  clientY: number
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
      { signal },
    )
  }
}
