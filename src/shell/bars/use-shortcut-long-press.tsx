import { type CSSProperties, type MouseEvent, type PointerEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { awaitLongPress, followPointer } from '@/foundation/layout/long-press'
import type { MiniprogShortcut } from '@/miniprog/links/shortcut-list'
import { avatarInitial } from '@/talk/message/UserAvatar'

const SHORTCUT_LONG_PRESS_MS = 300
const SHORTCUT_MOVE_TOLERANCE_PX = 12

/** Holding the button opens the shortcuts; sliding onto one and lifting the finger opens it. */
export function useShortcutLongPress(
  shortcuts: MiniprogShortcut[],
  placement: PopoverPlacement,
  onOpenShortcut: (pkg: string) => void,
) {
  const items = useRef(new Map<string, HTMLElement>())
  const [position, setPosition] = useState<CSSProperties | null>(null)
  const [highlighted, setHighlighted] = useState<string | null>(null)

  const itemAt = (x: number, y: number) => {
    for (const [pkg, element] of items.current) {
      const { left, right, top, bottom } = element.getBoundingClientRect()
      if (x >= left && x <= right && y >= top && y <= bottom) return pkg
    }
    return null
  }

  const open = (button: HTMLElement, pointerId: number) => {
    setPosition(placeShortcutPopover(button.getBoundingClientRect(), placement))
    const held = new AbortController()
    followPointer(pointerId, held.signal, ({ type, clientX, clientY }) => {
      const item = itemAt(clientX, clientY)
      if (type === 'pointermove') return setHighlighted(item)
      held.abort()
      setPosition(null)
      setHighlighted(null)
      if (type === 'pointerup' && item) onOpenShortcut(item)
    })
  }

  const buttonProps = {
    // Else the browser takes the finger that slides onto a shortcut for one that scrolls.
    style: { touchAction: 'none' },
    onPointerDown({ nativeEvent, currentTarget, pointerId }: PointerEvent<HTMLButtonElement>) {
      awaitLongPress(nativeEvent, {
        afterMs: SHORTCUT_LONG_PRESS_MS,
        tolerancePx: SHORTCUT_MOVE_TOLERANCE_PX,
        onLongPress: () => open(currentTarget, pointerId),
      })
    },
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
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
