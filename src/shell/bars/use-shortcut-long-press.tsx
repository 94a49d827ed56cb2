import {
  type CSSProperties,
  type PointerEvent,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import type { MiniprogShortcut } from '@/miniprog/links/shortcut-list'
import { avatarInitial } from '@/talk/message/UserAvatar'

const LONG_PRESS_MS = 300
/** A finger that travels further than this is not pressing. */
const MOVE_TOLERANCE_PX = 12

interface Press {
  pointerId: number
  x: number
  y: number
  timer: ReturnType<typeof setTimeout>
}

/**
 * Holding the button opens the shortcuts; sliding onto one and lifting the finger opens it. The
 * click that the browser sends afterwards must not count as a tap on the button.
 */
export function useShortcutLongPress(
  shortcuts: MiniprogShortcut[],
  placement: PopoverPlacement,
  onOpenShortcut: (pkg: string) => void,
) {
  const press = useRef<Press | null>(null)
  const swallowClick = useRef(false)
  const items = useRef(new Map<string, HTMLElement>())
  const [position, setPosition] = useState<React.CSSProperties | null>(null)
  const [highlighted, setHighlighted] = useState<string | null>(null)

  const endPress = useCallback(() => {
    clearTimeout(press.current?.timer)
    press.current = null
  }, [])
  useEffect(() => endPress, [endPress])

  const close = () => {
    endPress()
    setPosition(null)
    setHighlighted(null)
    setTimeout(() => {
      swallowClick.current = false
    })
  }

  const itemAt = (x: number, y: number) => {
    for (const [pkg, element] of items.current) {
      const { left, right, top, bottom } = element.getBoundingClientRect()
      if (x >= left && x <= right && y >= top && y <= bottom) return pkg
    }
    return null
  }

  const buttonProps = {
    // Else the browser takes the finger that slides onto a shortcut for one that scrolls.
    style: { touchAction: 'none' },

    onPointerDown(event: PointerEvent<HTMLButtonElement>) {
      if (event.pointerType === 'mouse' && event.button !== 0) return
      const button = event.currentTarget
      const { pointerId, clientX: x, clientY: y } = event
      endPress()
      swallowClick.current = false
      const timer = setTimeout(() => {
        swallowClick.current = true
        button.setPointerCapture(pointerId)
        setPosition(placeShortcutPopover(button.getBoundingClientRect(), placement))
      }, LONG_PRESS_MS)
      press.current = { pointerId, x, y, timer }
    },

    onPointerMove({ pointerId, clientX, clientY }: PointerEvent) {
      if (press.current?.pointerId !== pointerId) return
      if (swallowClick.current) {
        setHighlighted(itemAt(clientX, clientY))
      } else if (
        Math.hypot(clientX - press.current.x, clientY - press.current.y) > MOVE_TOLERANCE_PX
      ) {
        endPress()
      }
    },

    onPointerUp({ pointerId, clientX, clientY }: PointerEvent) {
      if (press.current?.pointerId !== pointerId) return
      const chosen = swallowClick.current ? itemAt(clientX, clientY) : null
      close()
      if (chosen) onOpenShortcut(chosen)
    },

    onPointerCancel: close,
    // A mouse that leaves early is lifted elsewhere, unheard; later the button holds it.
    onPointerLeave: () => void (swallowClick.current || endPress()),
    onClickCapture(event: React.MouseEvent) {
      if (swallowClick.current) event.stopPropagation()
    },
    onContextMenu: (event: React.MouseEvent) => event.preventDefault(),
  }

  return {
    buttonProps: shortcuts.length > 0 ? buttonProps : {},
    popover: position && (
      <ShortcutPopover
        shortcuts={shortcuts}
        highlighted={highlighted}
        position={position}
        items={items.current}
      />
    ),
  }
}

const WIDTH = 208
const MARGIN = 12
const GAP = 10

/** Above the bottom bar, or to the left of the side rail. */
type PopoverPlacement = 'bottom' | 'side'

function placeShortcutPopover(button: DOMRect, placement: PopoverPlacement): CSSProperties {
  const { innerWidth, innerHeight } = window
  if (placement === 'side') {
    return {
      right: Math.max(MARGIN, innerWidth - button.left + GAP),
      bottom: Math.max(MARGIN, innerHeight - button.bottom),
    }
  }
  const centred = button.left + button.width / 2 - WIDTH / 2
  return {
    left: Math.max(MARGIN, Math.min(centred, innerWidth - WIDTH - MARGIN)),
    bottom: Math.max(MARGIN, innerHeight - button.top + GAP),
  }
}

interface ShortcutPopoverProps {
  shortcuts: MiniprogShortcut[]
  highlighted: string | null
  position: CSSProperties
  /** Filled with the drawn items, for finding the one below the finger. */
  items: Map<string, HTMLElement>
}

/** The finger that opened it is still down, so it follows the pointer instead of taking clicks. */
function ShortcutPopover({ shortcuts, highlighted, position, items }: ShortcutPopoverProps) {
  return createPortal(
    <div
      role="menu"
      aria-label="Mini program shortcuts"
      className="m-menu m-shortcut-popover"
      style={{ width: WIDTH, ...position }}
    >
      {shortcuts.map(({ pkg, name }) => (
        <div
          key={pkg}
          role="menuitem"
          tabIndex={-1}
          className={`m-menu-item ${pkg === highlighted ? 'is-highlighted' : ''}`}
          ref={(element) => {
            if (element) items.set(pkg, element)
            return () => void items.delete(pkg)
          }}
        >
          <span className="m-shortcut-letter">{avatarInitial(name || pkg)}</span>
          {name || pkg}
        </div>
      ))}
    </div>,
    document.body,
  )
}
