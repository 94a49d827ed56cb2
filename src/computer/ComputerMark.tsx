import { IconMonitor } from '@/foundation/widgets/icons'
import type { LinkTone } from './ComputerChatScreen'
import './computer-mark.css'

/** A small computer whose dot tells how well the link holds. */
export function ComputerMark({ tone }: { tone: LinkTone }) {
  return (
    <span className={`m-computer-mark is-${tone}`}>
      <IconMonitor size={16} />
    </span>
  )
}
