import { lazy, Suspense } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { formatBytes } from '@/foundation/values/byte-sizes'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconFile, IconTrash } from '@/foundation/widgets/icons'
import { DetailHeader } from '../DetailHeader'
import type { VaultOpenMedia } from './use-open-media'
import '../note.css'

const MobilePdfViewer = lazy(async () => ({
  default: (await import('./MobilePdfViewer')).MobilePdfViewer,
}))

interface MediaViewerProps {
  media: VaultOpenMedia
  failed: boolean
  onFail: () => void
  /** Absent where the side rail leads back. */
  onBack?: () => void
  onDelete: () => void
}

/** A file that is no note: a picture, a film, a sound, a PDF, or a card that names it. */
export function MediaViewer({ media, failed, onFail, onBack, onDelete }: MediaViewerProps) {
  const { t } = useI18n()
  return (
    <>
      <DetailHeader title={media.name} onBack={onBack}>
        <IconButton label={t('vault.delete_file')} onClick={onDelete}>
          <IconTrash size={20} />
        </IconButton>
      </DetailHeader>
      <div className={`m-media is-${failed ? 'other' : media.category}`}>
        <MediaBody media={media} failed={failed} onFail={onFail} />
      </div>
    </>
  )
}

function MediaBody({
  media,
  failed,
  onFail,
}: Pick<MediaViewerProps, 'media' | 'failed' | 'onFail'>) {
  const { t } = useI18n()
  const { path, name, size, category, url } = media
  if (!failed) {
    if (category === 'image') return <img src={url} alt={name} onError={onFail} />
    if (category === 'video') {
      // biome-ignore lint/a11y/useMediaCaption: the user's own film has none
      return <video src={url} controls playsInline onError={onFail} />
    }
    if (category === 'audio') {
      return (
        <div className="m-vault-media-card">
          <IconFile kind="audio" size={48} />
          <p className="m-media-name">{name}</p>
          {/* biome-ignore lint/a11y/useMediaCaption: the user's own recording has none */}
          <audio src={url} controls onError={onFail} />
        </div>
      )
    }
    if (category === 'pdf') {
      return (
        <Suspense fallback={<p className="m-media-loading">{t('mobile.pdf.loading')}</p>}>
          <MobilePdfViewer key={path} path={path} onError={onFail} />
        </Suspense>
      )
    }
  }
  const failure = category === 'pdf' ? 'mobile.vault.pdf_failed' : 'vault.media_playback_failed'
  return (
    <div className="m-vault-media-card">
      <IconFile kind={category} size={48} />
      <p className="m-media-name">{name}</p>
      <p>{t(failed ? failure : 'vault.unsupported_preview')}</p>
      <p>{formatBytes(size)}</p>
    </div>
  )
}
