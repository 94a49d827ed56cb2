import { type RefObject, useLayoutEffect } from 'react'

/**
 * Lets an element of the document body play its way out after React has removed it, so that owners
 * can simply stop rendering it. Its styles say how, under the class `is-leaving`.
 */
export function useClosingAnimation(ref: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = ref.current
    if (element) return () => queueMicrotask(() => playOut(element))
  }, [ref])
}

async function playOut(element: HTMLElement): Promise<void> {
  if (element.isConnected) return
  element.inert = true
  element.ariaHidden = 'true'
  element.classList.add('is-leaving')
  // Put back into the page, a frame would load and run again.
  for (const frame of element.querySelectorAll('iframe')) frame.remove()
  document.body.append(element)
  await Promise.allSettled(element.getAnimations().map((animation) => animation.finished))
  element.remove()
}
