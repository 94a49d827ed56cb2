import { IconMonitor } from '@/foundation/widgets/icons'
import type { LinkTone } from './screen/ui-state'
import './computer-mark.css'

/** A small computer whose dot tells how well the link holds. */
export const ComputerMark = ({ tone = 'online' }: { tone?: LinkTone }) => (
  <span className={`m-computer-mark is-${tone}`}>
    <IconMonitor size={18} />
  </span>
)
