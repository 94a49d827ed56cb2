import type { MouseEvent, PointerEvent as PressEvent } from 'react'
import { awaitLongPress } from '@/foundation/layout/long-press'

export const VAULT_LONG_PRESS_MS = 500
/** The finger that rests trembles. */
const TOLERANCE_PX = 10

/** Acts when the finger that comes down rests where it is. A mouse has a button of its own for that. */
export function awaitRestingFinger(down: PointerEvent, onLongPress: () => void): void {
  if (down.pointerType === 'mouse') return
  awaitLongPress(down, { afterMs: VAULT_LONG_PRESS_MS, tolerancePx: TOLERANCE_PX, onLongPress })
}

/** For an element that reacts to a finger resting on it, and to a request for its context menu. */
export const longPressProps = (onLongPress: (() => void) | undefined) =>
  onLongPress && {
    // An iPhone asks nobody before it shows a picture's own menu.
    style: { WebkitTouchCallout: 'none' as const },
    onPointerDown: ({ nativeEvent }: PressEvent) => awaitRestingFinger(nativeEvent, onLongPress),
    onContextMenu(event: MouseEvent) {
      event.preventDefault()
      onLongPress()
    },
  }
