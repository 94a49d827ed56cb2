import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { useBackHandler } from '../layout/back-handlers'
import { useSwipeGesture } from './swipe-gesture'
import './swipe-reveal.css'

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
  /** In pixels, for text of the usual size. */
  actionWidth?: number
  openOnLongPress?: boolean
  className?: string
  children?: ReactNode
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
  const openWidth = () => actions.length * widthInText(actionWidth, actions.length)
  const { draggedOffset, pointerHandlers } = useSwipeGesture({
    open,
    onOpenChange,
    openOnLongPress,
    openWidth,
  })
  const offset = draggedOffset ?? (open ? -openWidth() : 0)
  const dragging = draggedOffset !== null
  const revealing = open || dragging

  // Long lists are spared the buttons of rows that were never opened.
  const [hasStrip, setHasStrip] = useState(revealing)
  if (revealing && !hasStrip) setHasStrip(true)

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
    <div className={`swipe-reveal ${className} ${states}`}>
      {hasStrip && (
        <ActionStrip
          open={open}
          revealing={revealing}
          actions={actions}
          width={openWidth()}
          onClose={() => onOpenChange(false)}
        />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it watches what the controls inside get */}
      <div
        className="swipe-reveal-content"
        style={{ transform: `translateX(${offset}px)` }}
        {...pointerHandlers}
        onClickCapture={closeOnClick}
        onContextMenu={openOnLongPress ? openInsteadOfMenu : undefined}
      >
        {children}
      </div>
    </div>
  )
}

const USUAL_TEXT_PX = 16
const MAX_SHARE_OF_WINDOW = 0.8

/** The width of a button grows with its label, as long as something of the row stays in sight. */
function widthInText(width: number, count: number): number {
  const textSize = Number.parseFloat(getComputedStyle(document.documentElement).fontSize)
  const room = (window.innerWidth * MAX_SHARE_OF_WINDOW) / count
  return Math.max(width, Math.min((width * textSize) / USUAL_TEXT_PX, room))
}

interface ActionStripProps extends Pick<SwipeRevealProps, 'open' | 'actions'> {
  revealing: boolean
  width: number
  onClose: () => void
}

function ActionStrip({ open, revealing, actions, width, onClose }: ActionStripProps) {
  const strip = useRef<HTMLDivElement>(null)
  useBackHandler(open ? onClose : undefined)

  // Keys open a row by the menu key, and go on with what it uncovers.
  useEffect(() => {
    const before = document.activeElement
    const buttons = strip.current
    if (!open || !buttons?.parentElement?.contains(before)) return
    buttons.querySelector('button')?.focus({ preventScroll: true })
    return () => {
      // Whoever closed the row by going elsewhere stays there.
      if (buttons.contains(document.activeElement)) {
        ;(before as HTMLElement).focus({ preventScroll: true })
      }
    }
  }, [open])

  return (
    <div
      ref={strip}
      className="swipe-reveal-actions"
      style={{ width }}
      aria-hidden={!revealing}
      onKeyDown={({ key }) => key === 'Escape' && onClose()}
    >
      {actions.map(({ key, label, tone, onClick }) => (
        <button
          key={key}
          type="button"
          className={`swipe-reveal-action is-${tone}`}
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
