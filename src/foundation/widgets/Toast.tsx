import { type ReactNode, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useClosingAnimation } from '../dialogs/closing-animation'

/** A short word at the foot of the screen, there as long as it is rendered. */
export function Toast({ children }: { children: ReactNode }) {
  const toast = useRef<HTMLDivElement>(null)
  useClosingAnimation(toast)
  return createPortal(
    <div ref={toast} className="m-toast" role="status">
      {children}
    </div>,
    document.body,
  )
}
