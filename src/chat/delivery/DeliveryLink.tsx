/*
 * Turns a link in a reply into whatever the delivery index finds behind it: a folder, a pack, a
 * file, a note that it is pending or missing, or just the link's own content. DeliveryLink
 * resolves the address and chooses; DeliveredFileLink owns the opening of a file and draws it
 * inline, or passes it to DeliveredFileCard. Both forms of a file thus share one action, whose
 * busy and error states they show. The index, the opener and the optional media and pack support
 * come from DeliveryContext.
 */
import { type ReactNode, useContext } from 'react'
import { type Action, useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { InlineButton } from '@/foundation/markdown/InlineButton'
import { reactNodeText } from '@/foundation/markdown/react-node-text'
import { formatDeliveryBytes } from '@/foundation/values/byte-sizes'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconExternalLink, IconFile } from '@/foundation/widgets/icons'
import { isPackIndexPath } from '@/notes/packs/pack-files'
import { deliveryFileExtension, deliveryMediaKind } from '@/vault/workspace/delivered-files'
import { resolveDeliveryUrl } from '@/vault/workspace/delivery-resolution'
import {
  type DeliveredFile,
  type DeliveredFiles,
  DeliveryContext,
  DeliveryPendingContext,
} from './DeliveryContext'
import './delivery.css'
import { DeliveryFileLink } from './DeliveryFolderCard'
import { DeliveryMediaPlayer } from './DeliveryMediaPlayer'
import { DeliveryNote } from './DeliveryNote'
import { deliveryIconKind } from './delivery-icon-kind'
import { FileCard } from './FileCard'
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
  // Outside a delivery context nothing can be resolved, so the content stays as ordinary text. The
  // hooks stand above this return because React needs them called in the same order on each
  // render.
  if (!ctx) return children
  // The plain text of the link, which may be empty, as with a link around nothing but spaces. The
  // uses below therefore fall back to a name.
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
      // A pack needs three things: a host, a file in the workspace and a path that is a pack's
      // index. If one is lacking, the link goes on as an ordinary file.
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
      // The name must not be empty, since it serves as title and card name: the found name comes
      // first, then the link text, then a general word for a file.
      const file = { ...found, name: found.name || label || t('chat.delivery_file') }
      return (
        <DeliveredFileLink ctx={ctx} file={file} label={label} asCard={asCard}>
          {children}
        </DeliveredFileLink>
      )
    }
  }
}

interface DeliveredFileProps {
  ctx: DeliveredFiles
  file: DeliveredFile
  label: string
}

function DeliveredFileLink({
  ctx,
  file,
  label,
  asCard,
  children,
}: DeliveredFileProps & { asCard: boolean; children: ReactNode }) {
  const { t } = useI18n()
  const { ref, name, artifact, workspaceFile } = file
  // Created before the choice between card and inline link, so the hook runs in both cases and the
  // card gets the same action.
  const opening = useAction(() => ctx.openFile({ ref, name, artifact, workspaceFile }))
  if (asCard) return <DeliveredFileCard ctx={ctx} file={file} label={label} opening={opening} />

  // A failure shows in the title and beside the link, and the link stays enabled for another try;
  // it is disabled only while opening.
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

/**
 * Draws a file as a plain card that opens on a tap, or as a player with a separate open button
 * below it when the file is media and the context can resolve its address.
 */
function DeliveredFileCard({
  ctx,
  file: { ref, name, artifact },
  label,
  opening,
}: DeliveredFileProps & { opening: Action<[]> }) {
  const { t } = useI18n()
  // Only some artifacts carry a size. Without one, the size is left blank and the media kind has
  // to be told from the name alone.
  const details = artifact && 'bytes' in artifact ? artifact : undefined
  const extension = deliveryFileExtension(name).toUpperCase()
  const size = details ? formatDeliveryBytes(details.bytes) : ''
  const hasFailed = opening.error !== null
  // One line tells the state: opening comes before an earlier failure, and a failure before the
  // file's details. Blank parts are filtered out, so a file without a known size shows its
  // extension with no separator in front.
  const meta = opening.busy
    ? t('chat.image_loading')
    : hasFailed
      ? t('chat.delivery_open_failed')
      : [size, extension].filter(Boolean).join(' · ')
  const mediaKind = deliveryMediaKind(name, details?.mimeType)

  // Both are needed for a player: a video in a context without resolveMediaUrl still gets the
  // plain card.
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
