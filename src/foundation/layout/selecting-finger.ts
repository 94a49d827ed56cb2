import { isTextEntryElement } from './keyboard-focus'

/**
 * An iPhone tells the page of the finger that selects text, or moves the cursor, as of any other. Calls the
 * handler then, for nobody may take that for a swipe.
 */
export function onSelecting(react: () => void, signal: AbortSignal): void {
  const notice = () => {
    const isSelected = document.getSelection()?.isCollapsed === false
    if (isSelected || isTextEntryElement(document.activeElement)) react()
  }
  document.addEventListener('selectionchange', notice, { signal })
}
