import { type RefObject, useEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

const STEPS: Record<string, 1 | -1> = {
  ArrowDown: 1,
  ArrowRight: 1,
  j: 1,
  ArrowUp: -1,
  ArrowLeft: -1,
  k: -1,
}

const isIn = (target: EventTarget | null, fields: string) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches(fields))

/** Leafs through the pack with the keyboard, unless something else lies over it. */
export function usePackKeys(
  viewer: RefObject<HTMLElement | null>,
  step: ((by: 1 | -1) => void) | null,
): void {
  const latest = useLatest(step)
  useEffect(() => {
    // A choice that was tapped is made; one that was reached by Tab goes on taking keys.
    let wasTapped = false
    const onPointerDown = () => {
      wasTapped = true
    }
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Tab') wasTapped = false
      const fields = wasTapped ? 'input:not([type=radio]), textarea' : 'input, textarea'
      const by = STEPS[event.key]
      const isShortcut = event.metaKey || event.ctrlKey || event.altKey
      const isCovered = viewer.current?.closest('[inert]')
      if (!by || !latest.current || isShortcut || isCovered || isIn(event.target, fields)) return
      event.preventDefault()
      latest.current(by)
    }
    const stop = new AbortController()
    window.addEventListener('pointerdown', onPointerDown, { capture: true, signal: stop.signal })
    window.addEventListener('keydown', onKeyDown, stop)
    return () => stop.abort()
  }, [viewer, latest])
}
