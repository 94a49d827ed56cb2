import type { KeyboardEvent, ReactNode } from 'react'

interface InlineButtonProps {
  title?: string
  disabled?: boolean
  'aria-expanded'?: boolean
  onClick: () => void
  children: ReactNode
}

/**
 * A button among words. The browser's own is a box: a long name would begin a line of its own, and
 * the full stop behind it another.
 */
export function InlineButton({ disabled = false, onClick, ...own }: InlineButtonProps) {
  const press = () => {
    if (!disabled) onClick()
  }
  const pressByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    press()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button element can't run on over lines
    <span
      role="button"
      tabIndex={0}
      className="m-wikilink-inline"
      aria-disabled={disabled}
      onClick={press}
      onKeyDown={pressByKey}
      {...own}
    />
  )
}
