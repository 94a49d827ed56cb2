import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { ComposerMode } from './ChatComposer'

/** The text field takes the focus with it when it closes: keys go on from what stands in its place. */
export function useFocusAfterWriting(
  composer: RefObject<HTMLElement | null>,
  mode: ComposerMode,
): void {
  const lastMode = useRef(mode)
  useLayoutEffect(() => {
    const hasClosed = lastMode.current === 'edit' && mode === 'idle'
    lastMode.current = mode
    if (!hasClosed || document.activeElement !== document.body) return
    composer.current?.querySelector<HTMLElement>('.m-composer-idle')?.focus({ preventScroll: true })
  }, [composer, mode])
}
