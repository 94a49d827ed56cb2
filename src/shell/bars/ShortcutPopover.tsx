import type { CSSProperties } from 'react'
import { createPortal } from 'react-dom'
import type { MiniprogShortcut } from '@/miniprog/links/shortcut-list'
import { avatarInitial } from '@/talk/user-avatar/UserAvatar'

const WIDTH = 208
const MARGIN = 12
const GAP = 10

/** Above the bottom bar, or to the left of the side rail. */
export type PopoverPlacement = 'bottom' | 'side'

export function placeShortcutPopover(button: DOMRect, placement: PopoverPlacement): CSSProperties {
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
export function ShortcutPopover({ shortcuts, highlighted, position, items }: ShortcutPopoverProps) {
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
