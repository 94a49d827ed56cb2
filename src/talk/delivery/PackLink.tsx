import { type ReactNode, useState } from 'react'
import { InlineButton } from '@/foundation/markdown/InlineButton'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { PackCard } from '../pack/PackCard'
import { PackViewer } from '../pack/PackViewer'
import type { PackHost } from '../pack/pack-host'

interface PackLinkProps {
  host: PackHost
  /** The pack's index file. */
  index: { path: string }
  /** All files of the chat. */
  artifacts: TurnArtifact[]
  label: string
  asCard: boolean
  children: ReactNode
}

/** A pack that an agent hands over from within its reply. */
export function PackLink({ asCard, children, label, ...pack }: PackLinkProps) {
  const [isOpen, setIsOpen] = useState(false)
  if (asCard) return <PackCard {...pack} label={label} />
  return (
    <>
      <InlineButton onClick={() => setIsOpen(true)}>{children}</InlineButton>
      {isOpen && (
        <PackViewer
          host={pack.host}
          indexPath={pack.index.path}
          artifacts={pack.artifacts}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  )
}
