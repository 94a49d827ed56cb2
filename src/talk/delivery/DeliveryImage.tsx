import { useContext } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { deliveryMediaKind } from '@/vault/workspace/delivered-files'
import { resolveDeliveryUrl } from '@/vault/workspace/delivery-resolution'
import { DeliveryContext, DeliveryPendingContext } from './DeliveryContext'
import './delivery.css'
import { DeliveryFolderCard } from './DeliveryFolderCard'
import { DeliveryMediaPlayer } from './DeliveryMediaPlayer'
import { DeliveryNote } from './DeliveryNote'

/** A picture, film or sound that an agent hands over from within its reply. */
export function DeliveryImage({ src, alt = '' }: { src: string; alt?: string }) {
  const { t } = useI18n()
  const ctx = useContext(DeliveryContext)
  const pending = useContext(DeliveryPendingContext)
  if (!ctx) return <span className="m-delivery-note">{alt || t('chat.image_failed')}</span>

  const found = resolveDeliveryUrl(src, ctx.index, { pending })
  if (found.status === 'none') return null
  if (found.status === 'folder') {
    return (
      <DeliveryFolderCard
        ctx={ctx}
        path={found.path}
        label={alt || found.name}
        files={found.files}
      />
    )
  }
  if (found.status !== 'ref') {
    return <DeliveryNote status={found.status} name={alt || found.name} />
  }

  const { ref, name, artifact, workspaceFile } = found
  const mimeType = artifact && 'mimeType' in artifact ? artifact.mimeType : undefined
  const mediaKind = deliveryMediaKind(name || alt, mimeType)
  if (mediaKind && ctx.resolveMediaUrl) {
    return (
      <DeliveryMediaPlayer
        mediaRef={ref}
        kind={mediaKind}
        label={alt || name || t('chat.delivery_file')}
        resolveMediaUrl={ctx.resolveMediaUrl}
      />
    )
  }
  return ctx.renderImage(
    {
      ref: workspaceFile?.ref ?? ref,
      revision: workspaceFile?.updatedAt,
      mimeType: mimeType ?? 'image/*',
      base64: '',
      ...(name && { fileName: name }),
    },
    alt || name || t('chat.delivery_image'),
  )
}
