import { type ReactNode, useContext } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { reactNodeText } from '@/foundation/markdown/react-node-text'
import { resolveDeliveryUrl } from '@/vault/workspace/delivery-resolution'
import { isPackIndexPath } from '../pack/pack-files'
import { DeliveryContext, DeliveryPendingContext } from './DeliveryContext'
import './delivery.css'
import { DeliveryFileLink } from './DeliveryFolderCard'
import { DeliveryNote } from './DeliveryNote'
import { FileLink } from './FileLink'
import { PackLink } from './PackLink'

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
