import { type PointerEvent, type ReactNode, type RefObject, useId, useRef } from 'react'
import { createPortal } from 'react-dom'
import { scrolledByKeys } from '../layout/keys-scroll'
import { useQuestionGuard } from '../layout/taps/use-question-guard'
import { useVisibleArea } from '../layout/visible-area'
import { useClosingAnimation } from './closing-animation'
import { type ModalLevel, useModalLayer } from './modal-layer'

interface ModalDialogProps {
  /** Names the dialog: a title on top, or a label that only screen readers tell. */
  title?: ReactNode
  label?: string
  /** `alert` for a question or a few words in the middle, `sheet` for anything longer. */
  kind?: 'alert' | 'sheet'
  /** What the user can do to leave it; without it, only the dialog's own buttons lead on. */
  onClose?: () => void
  /** While something runs that must not be left alone, nothing closes the dialog. */
  busy?: boolean
  ignoreBackdrop?: boolean
  /** Before the title of a sheet, such as a portrait. */
  titleStart?: ReactNode
  /** Beside the title of a sheet, such as a close button. */
  titleEnd?: ReactNode
  /** The buttons at its foot. */
  actions?: ReactNode
  level?: ModalLevel
  className?: string
  /** The user may be tapping at something else as it appears: that answers nothing. */
  comesByItself?: boolean
  children?: ReactNode
}

/** A dialog over everything else, there as long as it is rendered. */
export function ModalDialog({
  title,
  label,
  kind = 'alert',
  onClose,
  busy = false,
  ignoreBackdrop = false,
  titleStart,
  titleEnd,
  actions,
  level = 'dialog',
  className = '',
  comesByItself = false,
  children,
}: ModalDialogProps) {
  const backdrop = useRef<HTMLDivElement>(null)
  const dialog = useRef<HTMLDivElement>(null)
  const titleId = useId()
  const guard = useQuestionGuard(comesByItself)

  const askToClose = () => {
    if (!busy) onClose?.()
  }
  useModalLayer(backdrop, level, askToClose)
  useVisibleArea(backdrop)
  useClosingAnimation(backdrop)
  const dragHandlers = useSheetDrag(dialog, askToClose)
  const draggable = kind === 'sheet' && onClose !== undefined && title !== undefined

  return createPortal(
    <div
      ref={backdrop}
      className={`m-backdrop is-${kind}`}
      style={{ zIndex: `var(--m-layer-${level})` }}
    >
      <button
        type="button"
        className="m-scrim"
        tabIndex={-1}
        aria-hidden="true"
        disabled={ignoreBackdrop}
        onClick={askToClose}
      />
      <div
        ref={dialog}
        role="dialog"
        aria-modal="true"
        aria-label={title ? undefined : label}
        aria-labelledby={title ? titleId : undefined}
        tabIndex={-1}
        className={`m-dialog ${draggable ? 'is-draggable' : ''} ${className}`}
        {...guard}
      >
        {title && (
          <div className="m-dialog-header" {...(draggable && dragHandlers)}>
            {titleStart}
            <h2 id={titleId} className="m-dialog-title">
              {title}
            </h2>
            {titleEnd}
          </div>
        )}
        {children && (
          <div ref={scrolledByKeys} className="m-dialog-body">
            {children}
          </div>
        )}
        {actions && <div className="m-dialog-actions">{actions}</div>}
      </div>
    </div>,
    document.body,
  )
}

const CLOSE_DISTANCE_PX = 96
const FLICK_PX_PER_MS = 0.6

/** Handlers for the head of a sheet that the finger can pull down to close it. */
function useSheetDrag(sheet: RefObject<HTMLElement | null>, close: () => void) {
  const start = useRef<{ pointerId: number; y: number; time: number }>(undefined)

  const moveTo = (offset: number, transition: string) => {
    if (!sheet.current) return
    sheet.current.style.transition = transition
    sheet.current.style.transform = offset ? `translateY(${offset}px)` : ''
  }

  const end = (event: PointerEvent<HTMLElement>) => {
    if (start.current?.pointerId !== event.pointerId) return
    const distance = event.clientY - start.current.y
    const speed = distance / (event.timeStamp - start.current.time)
    start.current = undefined
    if (distance > CLOSE_DISTANCE_PX || (distance > 0 && speed > FLICK_PX_PER_MS)) close()
    // Its owner may keep it open; then it returns to its place.
    setTimeout(() => moveTo(0, 'transform var(--m-slide) var(--m-ease)'))
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const onControl = event.target instanceof Element && event.target.closest('button, a, input')
      if (onControl || event.pointerType === 'mouse') return
      start.current = { pointerId: event.pointerId, y: event.clientY, time: event.timeStamp }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (start.current?.pointerId !== event.pointerId) return
      moveTo(Math.max(0, event.clientY - start.current.y), 'none')
    },
    onPointerUp: end,
    onPointerCancel: end,
  }
}
