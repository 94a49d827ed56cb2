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
