import { type ReactNode, useContext, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { InlineButton } from '@/foundation/markdown/InlineButton'
import { reactNodeText } from '@/foundation/markdown/react-node-text'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { resolveDeliveryUrl } from '@/vault/workspace/delivery-resolution'
import { isPackIndexPath } from '../pack/files'
import type { PackHost } from '../pack/host'
import { PackCard } from '../pack/PackCard'
import { PackViewer } from '../pack/viewer/PackViewer'
import { DeliveryContext, DeliveryPendingContext } from './DeliveryContext'
import './delivery.css'
import { DeliveryFileLink } from './DeliveryFolderCard'
import { DeliveryNote } from './DeliveryNote'
import { FileLink } from './FileLink'

interface DeliveryLinkProps {
  href: string
  /** It stands alone in its paragraph, or beside others of its kind. */
  asCard?: boolean
  children?: ReactNode
}

/** A file or folder that an agent hands over from within its reply. */
export function DeliveryLink({ href, asCard = false, children }: DeliveryLinkProps) {
  const { t } = useI18n()
  const ctx = useContext(DeliveryContext)
  const pending = useContext(DeliveryPendingContext)
  if (!ctx) return children
  const label = reactNodeText(children).trim()
  const found = resolveDeliveryUrl(href, ctx.index, { pending })

  switch (found.status) {
    case 'none':
      return children
    case 'pending':
    case 'missing':
      return <DeliveryNote status={found.status} name={label || found.name} />
    case 'folder':
      return (
        <DeliveryFileLink
          ctx={ctx}
          path={found.path}
          label={label || found.name}
          files={found.files}
          asCard={asCard}
        >
          {children}
        </DeliveryFileLink>
      )
    case 'ref': {
      // An earlier index has no pack around it any more, and opens as the text that it is.
      const { workspaceFile } = found
      if (ctx.packHost && workspaceFile && isPackIndexPath(workspaceFile.path)) {
        return (
          <PackLink
            host={ctx.packHost}
            index={workspaceFile}
            artifacts={ctx.artifacts}
            label={label}
            asCard={asCard}
          >
            {children}
          </PackLink>
        )
      }
      const file = { ...found, name: found.name || label || t('chat.delivery_file') }
      return (
        <FileLink ctx={ctx} file={file} label={label} asCard={asCard}>
          {children}
        </FileLink>
      )
    }
  }
}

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
function PackLink({ asCard, children, label, ...pack }: PackLinkProps) {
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
