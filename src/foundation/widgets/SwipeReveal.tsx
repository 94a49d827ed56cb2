import {
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react'
import { useBackHandler } from '../layout/back-handlers'
import './swipe-reveal.css'

const AXIS_DECISION_PX = 6
const OPEN_FROM_SHARE = 0.4
export const SWIPE_ROW_LONG_PRESS_MS = 500
/** The click that some phones send after a long press has come by then. */
const LATE_CLICK_MS = 50

interface SwipeAction {
  key: string
  label: ReactNode
  tone: 'pin' | 'archive' | 'delete'
  onClick: () => void
}

interface SwipeRevealProps {
  /** The owner decides, so that a list can keep at most one row open. */
  open: boolean
  onOpenChange: (open: boolean) => void
  actions: readonly SwipeAction[]
  actionWidth?: number
  openOnLongPress?: boolean
  className?: string
  children?: ReactNode
}

interface Gesture {
  pointerId: number
  x: number
  y: number
  offsetAtStart: number
  horizontal: boolean
}

/** A row of a list that slides aside under the finger and uncovers buttons. */
export function SwipeReveal({
  open,
  onOpenChange,
  actions,
  actionWidth = 68,
  openOnLongPress = false,
  className = '',
  children,
}: SwipeRevealProps) {
  const stripWidth = actions.length * actionWidth
  const restingOffset = open ? -stripWidth : 0
  const [draggedOffset, setDraggedOffset] = useState<number | null>(null)
  const offset = draggedOffset ?? restingOffset
  const dragging = draggedOffset !== null
  const revealing = open || dragging

  // Long lists are spared the buttons of rows that were never opened.
  const [hasStrip, setHasStrip] = useState(revealing)
  if (revealing && !hasStrip) setHasStrip(true)

  const gesture = useRef<Gesture>(undefined)
  const swallowsClick = useRef(false)
  const lateClick = useRef<ReturnType<typeof setTimeout>>(undefined)
  const longPress = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(longPress.current), [])

  const offsetAt = (event: PointerEvent, { offsetAtStart, x }: Gesture) =>
    Math.min(0, Math.max(-stripWidth, offsetAtStart + event.clientX - x))

  const startGesture = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || gesture.current) return
    clearTimeout(lateClick.current)
    swallowsClick.current = false
    gesture.current = {
      pointerId: event.pointerId,
      x: event.clientX,
      y: event.clientY,
      offsetAtStart: restingOffset,
      horizontal: false,
    }
    if (!openOnLongPress || open) return
    longPress.current = setTimeout(() => {
      gesture.current = undefined
      swallowsClick.current = true
      navigator.vibrate?.(10)
      onOpenChange(true)
    }, SWIPE_ROW_LONG_PRESS_MS)
  }

  const endGesture = () => {
    clearTimeout(longPress.current)
    gesture.current = undefined
    setDraggedOffset(null)
  }

  const moveGesture = (event: PointerEvent<HTMLElement>) => {
    const current = gesture.current
    if (current?.pointerId !== event.pointerId) return
    const dx = event.clientX - current.x
    const dy = event.clientY - current.y
    if (!current.horizontal) {
      if (Math.max(Math.abs(dx), Math.abs(dy)) < AXIS_DECISION_PX) return
      if (Math.abs(dx) <= Math.abs(dy)) return endGesture()
      clearTimeout(longPress.current)
      current.horizontal = true
      swallowsClick.current = true
      // Not before: the content's own buttons would lose their clicks.
      event.currentTarget.setPointerCapture(event.pointerId)
    }
    event.preventDefault()
    setDraggedOffset(offsetAt(event, current))
  }

  const finishGesture = (event: PointerEvent<HTMLElement>) => {
    lateClick.current = setTimeout(() => {
      swallowsClick.current = false
    }, LATE_CLICK_MS)
    const current = gesture.current
    if (current?.pointerId !== event.pointerId) return
    if (current.horizontal) {
      onOpenChange(offsetAt(event, current) < -OPEN_FROM_SHARE * stripWidth)
    }
    endGesture()
  }

  /** After a long press the finger lies on the buttons that it uncovered. */
  const swallowClick = (event: MouseEvent) => {
    if (!swallowsClick.current) return
    event.stopPropagation()
    event.preventDefault()
    swallowsClick.current = false
  }

  const closeOnClick = (event: MouseEvent) => {
    if (!open) return
    event.stopPropagation()
    event.preventDefault()
    onOpenChange(false)
  }

  const openInsteadOfMenu = (event: MouseEvent) => {
    event.preventDefault()
    onOpenChange(true)
  }

  const states = `${open ? 'is-open' : ''} ${dragging ? 'is-dragging' : ''} ${revealing ? 'is-revealing' : ''}`
  return (
    <div className={`swipe-reveal ${className} ${states}`} onClickCapture={swallowClick}>
      {hasStrip && (
        <ActionStrip
          open={open}
          revealing={revealing}
          actions={actions}
          actionWidth={actionWidth}
          onClose={() => onOpenChange(false)}
        />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it watches what the controls inside get */}
      <div
        className="swipe-reveal-content"
        style={{ transform: `translateX(${offset}px)` }}
        onPointerDown={startGesture}
        onPointerMove={moveGesture}
        onPointerUp={finishGesture}
        onPointerCancel={finishGesture}
        onPointerLeave={finishGesture}
        onClickCapture={closeOnClick}
        onContextMenu={openOnLongPress ? openInsteadOfMenu : undefined}
      >
        {children}
      </div>
    </div>
  )
}

interface ActionStripProps extends Pick<SwipeRevealProps, 'open' | 'actions'> {
  revealing: boolean
  actionWidth: number
  onClose: () => void
}

function ActionStrip({ open, revealing, actions, actionWidth, onClose }: ActionStripProps) {
  const strip = useRef<HTMLDivElement>(null)
  useBackHandler(
    open
      ? () => {
          onClose()
          return true
        }
      : null,
  )

  // Keys open a row by the menu key, and go on with what it uncovers.
  useEffect(() => {
    const before = document.activeElement
    if (!open || !strip.current?.parentElement?.contains(before)) return
    strip.current.querySelector('button')?.focus({ preventScroll: true })
    return () => (before as HTMLElement).focus({ preventScroll: true })
  }, [open])

  return (
    <div
      ref={strip}
      className="swipe-reveal-actions"
      style={{ width: actions.length * actionWidth }}
      aria-hidden={!revealing}
      onKeyDown={({ key }) => key === 'Escape' && onClose()}
    >
      {actions.map(({ key, label, tone, onClick }) => (
        <button
          key={key}
          type="button"
          className={`swipe-reveal-action is-${tone}`}
          style={{ width: actionWidth }}
          tabIndex={revealing ? 0 : -1}
          onClick={(event) => {
            event.stopPropagation()
            onClick()
            onClose()
          }}
        >
          {label}
        </button>
      ))}
    </div>
  )
}
