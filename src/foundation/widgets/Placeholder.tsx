import type { ReactNode } from 'react'

interface PlaceholderProps {
  icon?: ReactNode
  title?: ReactNode
  children?: ReactNode
  /** What the user can do about it. */
  action?: ReactNode
}

/** Stands where there is nothing to show, and says why: loading, failed or empty. */
export function Placeholder({ icon, title, children, action }: PlaceholderProps) {
  return (
    <div className="m-placeholder">
      {icon && <span className="m-placeholder-icon">{icon}</span>}
      {title && <p className="m-placeholder-title">{title}</p>}
      {children && <p className="m-placeholder-text">{children}</p>}
      {action}
    </div>
  )
}
