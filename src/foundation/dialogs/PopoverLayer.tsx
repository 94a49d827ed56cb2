import { type ReactNode, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useClosingAnimation } from './closing-animation'
import { type ModalLevel, useModalLayer } from './modal-layer'

interface PopoverLayerProps {
  level?: ModalLevel
  className: string
  /** Of what lies behind the content and closes it when touched. */
  backdropClassName: string
  onClose: () => void
  /** One dialog or menu, which takes the focus. */
  children: ReactNode
}

/** Lies over the whole page for as long as it is rendered: below a menu, a picker or a drawer. */
export function PopoverLayer({
  level = 'dialog',
  className,
  backdropClassName,
  onClose,
  children,
}: PopoverLayerProps) {
  const layer = useRef<HTMLDivElement>(null)
  useModalLayer(layer, level, onClose)
  useClosingAnimation(layer)
  return createPortal(
    <div ref={layer} className={className}>
      <button
        type="button"
        className={backdropClassName}
        tabIndex={-1}
        aria-hidden="true"
        onClick={onClose}
      />
      {children}
    </div>,
    document.body,
  )
}
