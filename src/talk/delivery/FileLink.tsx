import type { ReactNode } from 'react'
import { type Action, useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { InlineButton } from '@/foundation/markdown/InlineButton'
import { formatDeliveryBytes } from '@/foundation/values/byte-sizes'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconExternalLink, IconFile } from '@/foundation/widgets/icons'
import { deliveryFileExtension, deliveryMediaKind } from '@/vault/workspace/delivered-files'
import type { DeliveredFile, DeliveredFiles } from './DeliveryContext'
import { DeliveryMediaPlayer } from './DeliveryMediaPlayer'
import { deliveryIconKind } from './delivered-file-kinds'

interface LinkedFileProps {
  ctx: DeliveredFiles
  file: DeliveredFile
  label: string
}

interface FileLinkProps extends LinkedFileProps {
  asCard: boolean
  children: ReactNode
}

/** A file that was linked: as a card, or as words that open it. */
export function FileLink({ ctx, file, label, asCard, children }: FileLinkProps) {
  const { t } = useI18n()
  const { ref, name, artifact, workspaceFile } = file
  const opening = useAction(() => ctx.openFile({ ref, name, artifact, workspaceFile }))
  if (asCard) return <LinkedFileCard ctx={ctx} file={file} label={label} opening={opening} />

  const hasFailed = opening.error !== null
  return (
    <>
      <InlineButton
        title={hasFailed ? t('chat.delivery_open_failed') : name}
        disabled={opening.busy}
        onClick={() => void opening.run()}
      >
        {children}
      </InlineButton>
      {hasFailed && (
        <span className="m-delivery-failure" role="status">
          {` · ${t('chat.delivery_open_failed')}`}
        </span>
      )}
    </>
  )
}

function LinkedFileCard({
  ctx,
  file: { ref, name, artifact },
  label,
  opening,
}: LinkedFileProps & { opening: Action<[]> }) {
  const { t } = useI18n()
  const details = artifact && 'bytes' in artifact ? artifact : undefined
  const extension = deliveryFileExtension(name).toUpperCase()
  const size = details ? formatDeliveryBytes(details.bytes) : ''
  const hasFailed = opening.error !== null
  const meta = opening.busy
    ? t('chat.image_loading')
    : hasFailed
      ? t('chat.delivery_open_failed')
      : [size, extension].filter(Boolean).join(' · ')
  const mediaKind = deliveryMediaKind(name, details?.mimeType)

  if (!mediaKind || !ctx.resolveMediaUrl) {
    return (
      <FileCard
        icon={<IconFile size={22} kind={deliveryIconKind(name, details?.mimeType)} />}
        name={label || name}
        fullName={name}
        meta={meta}
        busy={opening.busy}
        failed={hasFailed}
        onOpen={() => void opening.run()}
      />
    )
  }
  return (
    <div className="m-media-card">
      <DeliveryMediaPlayer
        mediaRef={ref}
        kind={mediaKind}
        label={label || name}
        resolveMediaUrl={ctx.resolveMediaUrl}
      />
      <div className="m-file-card">
        <span className="m-file-card-icon">
          <IconFile size={22} kind={mediaKind} />
        </span>
        <span className="m-file-card-texts" title={name}>
          <span className="m-file-card-name">{label || name}</span>
          <span className="m-file-card-meta">{meta}</span>
        </span>
        <IconButton
          label={t('chat.delivery_open')}
          title={t('chat.delivery_open')}
          disabled={opening.busy}
          onClick={() => void opening.run()}
        >
          <IconExternalLink size={18} />
        </IconButton>
      </div>
    </div>
  )
}

interface FileCardProps {
  icon: ReactNode
  name: string
  /** Shown when the pointer rests on it. */
  fullName: string
  meta: string
  busy?: boolean
  failed?: boolean
  onOpen: () => void
}

/** A file that opens when tapped. */
function FileCard({ icon, name, fullName, meta, busy, failed, onOpen }: FileCardProps) {
  return (
    <button
      type="button"
      className={`m-file-card${failed ? ' is-failed' : ''}`}
      title={fullName}
      disabled={busy}
      onClick={onOpen}
    >
      <span className="m-file-card-icon">{icon}</span>
      <span className="m-file-card-texts">
        <span className="m-file-card-name">{name}</span>
        {meta && <span className="m-file-card-meta">{meta}</span>}
      </span>
    </button>
  )
}
