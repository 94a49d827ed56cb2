import { type ReactNode, useState } from 'react'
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
      <button type="button" className="m-wikilink-inline" onClick={() => setIsOpen(true)}>
        {children}
      </button>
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
