import { type ReactNode, type RefObject, useId, useLayoutEffect, useState } from 'react'
import { PopoverLayer } from '@/foundation/dialogs/PopoverLayer'
import { type PickerPlacement, pickerPlacement } from './picker-placement'

interface ModelPickerPopoverProps {
  title: string
  /** The composer's shell, which holds the button that opens the picker. */
  anchorRef: RefObject<HTMLElement | null>
  onClose: () => void
  children: ReactNode
}

/** The models to choose from, above the composer. */
export function ModelPickerPopover({
  title,
  anchorRef,
  onClose,
  children,
}: ModelPickerPopoverProps) {
  const titleId = useId()
  const placement = usePlacement(anchorRef)

  return (
    <PopoverLayer
      className="m-picker-layer"
      backdropClassName="m-picker-backdrop"
      onClose={onClose}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        className="m-menu m-picker"
        // Not hidden while it has no place yet: it could not take the focus.
        style={placement ?? { opacity: 0 }}
      >
        <h2 id={titleId} className="m-picker-title">
          {title}
        </h2>
        {children}
      </div>
    </PopoverLayer>
  )
}

function usePlacement(anchorRef: RefObject<HTMLElement | null>): PickerPlacement | null {
  const [placement, setPlacement] = useState<PickerPlacement | null>(null)
  useLayoutEffect(() => {
    const anchor = anchorRef.current
    if (!anchor) return
    const measure = () => {
      const button = anchor.querySelector('.m-composer-model')?.getBoundingClientRect()
      const size = { width: window.innerWidth, height: window.innerHeight }
      setPlacement(pickerPlacement(anchor.getBoundingClientRect(), button, size))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(anchor)
    const stop = new AbortController()
    window.addEventListener('resize', measure, stop)
    window.visualViewport?.addEventListener('resize', measure, stop)
    return () => {
      observer.disconnect()
      stop.abort()
    }
  }, [anchorRef])
  return placement
}
