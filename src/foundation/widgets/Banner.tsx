import type { ReactNode } from 'react'
import { IconCheck, IconWarning } from './icons'

interface BannerProps {
  tone?: 'info' | 'success' | 'warning' | 'danger'
  /** A button at the end. */
  action?: ReactNode
  children: ReactNode
}

const ICONS = {
  info: null,
  success: <IconCheck size={18} />,
  warning: <IconWarning size={18} />,
  danger: <IconWarning size={18} />,
}

/** A message in the flow of a screen, such as why a form was refused. */
export function Banner({ tone = 'info', action, children }: BannerProps) {
  return (
    <div className={`m-banner is-${tone}`} role={tone === 'danger' ? 'alert' : 'status'}>
      {ICONS[tone]}
      <div className="m-banner-text">{children}</div>
      {action}
    </div>
  )
}
