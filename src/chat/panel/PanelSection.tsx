import type { ReactNode } from 'react'

/** Stands in a section that holds nothing. */
export const PanelNote = ({ children }: { children: ReactNode }) => (
  <p className="m-panel-note">{children}</p>
)

interface PanelItemProps {
  icon?: ReactNode
  label: string
  detail: string
  title?: string
  disabled?: boolean
  /** Absent for what can't be opened at all. */
  onClick?: () => void
}

export function PanelItem({ icon, label, detail, title, disabled, onClick }: PanelItemProps) {
  const content = (
    <>
      {icon && <span className="m-panel-item-icon">{icon}</span>}
      <span className="m-panel-item-label">{label}</span>
      <span className="m-panel-item-detail">{detail}</span>
    </>
  )
  const shared = { className: `m-panel-item ${icon ? 'has-icon' : ''}`, title }
  return onClick ? (
    <button type="button" disabled={disabled} onClick={onClick} {...shared}>
      {content}
    </button>
  ) : (
    <div {...shared}>{content}</div>
  )
}
