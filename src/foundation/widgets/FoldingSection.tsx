import type { ReactNode } from 'react'
import { IconChevronDown } from './icons'

interface FoldingSectionProps {
  title: string
  /** How many things it holds; "…" while that is not known. */
  count: number | string
  children: ReactNode
}

/** A card under a heading, which the user can fold away. */
export const FoldingSection = ({ title, count, children }: FoldingSectionProps) => (
  <details className="m-folding-section" open>
    <summary>
      <IconChevronDown size={14} />
      <h3>
        {title} <span>({count})</span>
      </h3>
    </summary>
    <div className="m-card">{children}</div>
  </details>
)
