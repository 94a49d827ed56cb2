import type { ReactNode } from 'react'
import { IconChevronDown } from './icons'

interface FoldingSectionProps {
  title: string
  /** How many things it holds, or what it shows; "…" while that is not known. */
  count?: number | string
  onToggle?: (isOpen: boolean) => void
  children: ReactNode
}

/** A card under a heading, which the user can fold away. */
export const FoldingSection = ({ title, count, onToggle, children }: FoldingSectionProps) => (
  <details
    className="m-folding-section"
    open
    onToggle={({ currentTarget }) => onToggle?.(currentTarget.open)}
  >
    <summary>
      <IconChevronDown size={14} />
      <h3>
        {title} {count !== undefined && <span>({count})</span>}
      </h3>
    </summary>
    <div className="m-card">{children}</div>
  </details>
)
