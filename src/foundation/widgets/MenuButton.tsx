import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { PopoverLayer } from '../dialogs/PopoverLayer'
import { IconButton } from './IconButton'
import './menu-button.css'

export interface MenuItem {
  label: string
  icon?: ReactNode
  danger?: boolean
  disabled?: boolean
  onSelect: () => void
}

interface MenuButtonProps {
  label: string
  /** What the button shows. */
  children: ReactNode
  items: MenuItem[]
  disabled?: boolean
  className?: string
}

/** A button with a few things to choose from, which open beside it. */
export function MenuButton({ label, children, items, disabled, className }: MenuButtonProps) {
  const [place, setPlace] = useState<CSSProperties | null>(null)
  return (
    <>
      <IconButton
        label={label}
        className={className}
        aria-haspopup="menu"
        aria-expanded={place !== null}
        disabled={disabled}
        onClick={({ currentTarget }) => setPlace(placeBeside(currentTarget))}
      >
        {children}
      </IconButton>
      {place && <Menu label={label} place={place} items={items} onClose={() => setPlace(null)} />}
    </>
  )
}

const GAP = 4
const MARGIN = 8

/** Where there is more room: below the button or above it, towards the middle of the window. */
function placeBeside(button: HTMLElement): CSSProperties {
  const { top, bottom, left, right } = button.getBoundingClientRect()
  const { innerWidth, innerHeight } = window
  const isLeft = (left + right) / 2 < innerWidth / 2
  return {
    ...(isLeft
      ? { left: Math.max(MARGIN, left) }
      : { right: Math.max(MARGIN, innerWidth - right) }),
    ...(innerHeight - bottom > top
      ? { top: bottom + GAP, maxHeight: innerHeight - bottom - GAP - MARGIN }
      : { bottom: innerHeight - top + GAP, maxHeight: top - GAP - MARGIN }),
  }
}

interface MenuProps {
  label: string
  place: CSSProperties
  items: MenuItem[]
  onClose: () => void
}

function Menu({ label, place, items, onClose }: MenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => menu.current?.focus({ preventScroll: true }), [])

  const moveFocus = (step: number) => {
    const buttons = [...(menu.current?.querySelectorAll('button:enabled') ?? [])]
    const at = buttons.indexOf(document.activeElement as HTMLElement)
    const next = buttons.at((at < 0 && step < 0 ? 0 : at) + step) ?? buttons[0]
    if (next instanceof HTMLElement) next.focus()
  }

  return (
    <PopoverLayer
      level="viewer"
      className="m-menu-layer"
      backdropClassName="m-menu-backdrop"
      onClose={onClose}
    >
      <div
        ref={menu}
        role="menu"
        aria-label={label}
        tabIndex={-1}
        className="m-menu m-floating-menu"
        style={place}
        onKeyDown={(event) => {
          const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
          if (!step) return
          event.preventDefault()
          moveFocus(step)
        }}
      >
        {items.map((item) => (
          <button
            key={item.label}
            type="button"
            role="menuitem"
            className={`m-menu-item ${item.danger ? 'is-danger' : ''}`}
            disabled={item.disabled}
            onClick={() => {
              onClose()
              item.onSelect()
            }}
          >
            {item.icon}
            {item.label}
          </button>
        ))}
      </div>
    </PopoverLayer>
  )
}
