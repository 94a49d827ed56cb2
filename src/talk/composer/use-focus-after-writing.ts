import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { ComposerMode } from './composer-props'

/**
 * The text field takes the focus with it when it closes: keys go on from what stands in its place.
 * After a mouse click the ring there would promise a field to type in.
 */
export function useFocusAfterWriting(
  composer: RefObject<HTMLElement | null>,
  mode: ComposerMode,
): void {
  const lastMode = useRef(mode)
  const isMouseUsed = useMouseUse()
  useLayoutEffect(() => {
    const hasClosed = lastMode.current === 'edit' && mode === 'idle'
    lastMode.current = mode
    if (!hasClosed || isMouseUsed.current || document.activeElement !== document.body) return
    composer.current?.querySelector<HTMLElement>('.m-composer-idle')?.focus({ preventScroll: true })
  }, [composer, mode, isMouseUsed])
}

/** Whether the user did the last thing with a mouse. */
function useMouseUse(): RefObject<boolean> {
  const isMouseUsed = useRef(false)
  useEffect(() => {
    const stop = new AbortController()
    const options = { capture: true, signal: stop.signal }
    const onPress = ({ pointerType }: PointerEvent) => {
      isMouseUsed.current = pointerType === 'mouse'
    }
    const onKey = () => {
      isMouseUsed.current = false
    }
    document.addEventListener('pointerdown', onPress, options)
    document.addEventListener('keydown', onKey, options)
    return () => stop.abort()
  }, [])
  return isMouseUsed
}
