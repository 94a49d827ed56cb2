/*
 * Shows one file in a sheet over the conversation, with its kind, its path and, for readable text,
 * a copy button. contentKindOf sorts the file once, and the result sets the badge, the page layout
 * and the branch that PreviewBody takes. PreviewBody settles loading and failure first, then video
 * and audio, and only then looks at the kind. What cannot be shown ends in NoPreview or in a
 * placeholder.
 */
import { type ReactNode, useState } from 'react'
import { useCopying } from '@/foundation/async/use-copying'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconCheck, IconClose, IconCopy, IconFile } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Spinner } from '@/foundation/widgets/Spinner'
import { MarkdownNotePreview } from '@/notes/preview/MarkdownNotePreview'
import { ArtifactFrame } from '@/talk/artifact/ArtifactFrame'
import '@/talk/files/file-viewer.css'
import { isHtmlFile, isImagePath, isMarkdownFile, isSvgFile } from '@/talk/files/file-types'
import { deliveryBaseName } from '@/vault/workspace/workspace-paths'
import type { ArtifactPreviewState } from './read-preview'

type ContentKind = 'svg' | 'web' | 'image' | 'markdown' | 'text'

/**
 * The order decides where a file fits more than one test. SVG comes before image, so that it is
 * drawn as a page from its content, and plain text takes whatever is left.
 */
function contentKindOf({ path, content }: ArtifactPreviewState): ContentKind {
  if (isSvgFile(path, content)) return 'svg'
  if (isHtmlFile(path, content)) return 'web'
  if (isImagePath(path)) return 'image'
  return isMarkdownFile(path) ? 'markdown' : 'text'
}

interface ArtifactPreviewModalProps {
  preview: ArtifactPreviewState
  onClose: () => void
}

/** A file over the conversation. */
export function ArtifactPreviewModal({ preview, onClose }: ArtifactPreviewModalProps) {
  const { t } = useI18n()
  const { path, content, loading, mediaKind, binary, failed } = preview
  const kind = contentKindOf(preview)
  const badge = {
    svg: 'SVG',
    web: t('mobile.artifact.badge_web'),
    image: t('mobile.artifact.badge_image'),
    markdown: 'Markdown',
    text: t('mobile.artifact.badge_preview'),
  }[kind]
  const isPage = kind === 'svg' || kind === 'web'
  // Leaves only markdown and text that have arrived in full; for the others the content is not
  // what the reader sees.
  const canCopy = !isPage && kind !== 'image' && !mediaKind && !binary && !failed && !loading

  return (
    <ModalDialog
      kind="sheet"
      level="viewer"
      className={`m-file-viewer${isPage ? ' is-page' : ''}`}
      title={
        <span className="m-file-viewer-title">
          <span className="m-tag">{badge}</span>
          <bdi className="m-file-viewer-path">{path}</bdi>
        </span>
      }
      titleEnd={
        <>
          {canCopy && <CopyButton text={content} />}
          <IconButton label={t('common.close')} onClick={onClose}>
            <IconClose size={20} />
          </IconButton>
        </>
      }
      onClose={onClose}
    >
      <PreviewBody key={path} preview={preview} kind={kind} />
    </ModalDialog>
  )
}

/**
 * A component of its own, so that the copied state exists only while there is something to copy.
 */
function CopyButton({ text }: { text: string }) {
  const { t } = useI18n()
  const { isCopied, copy } = useCopying(text)
  return (
    <IconButton
      label={t('chat.message.copy')}
      title={t('chat.message.copy')}
      onClick={() => void copy()}
    >
      {isCopied ? <IconCheck size={20} /> : <IconCopy size={20} />}
    </IconButton>
  )
}

/**
 * Mounted with the path as its key, so a different file starts with a fresh damage flag; otherwise
 * one broken image would hide the next one.
 */
function PreviewBody({ preview, kind }: { preview: ArtifactPreviewState; kind: ContentKind }) {
  const { t } = useI18n()
  const { path, content, loading, mediaKind, previewUrl, binary, failed } = preview
  const [isDamaged, setDamaged] = useState(false)
  // Shared by video and audio. An error in playback sets the flag, and the next render shows
  // NoPreview in place of the player.
  const player = { src: previewUrl, controls: true, onError: () => setDamaged(true) }

  // Tested before failure and content, since an unfinished file would otherwise pass for an empty
  // one.
  if (loading)
    return <Placeholder icon={<Spinner />}>{t('mobile.artifact.downloading')}</Placeholder>
  // Media without an address is treated like media that failed to play. A damaged image without a
  // mediaKind passes by here and gets its own message further down.
  if (binary || failed || (mediaKind && (isDamaged || !previewUrl))) {
    return <NoPreview preview={preview} />
  }
  if (mediaKind === 'video')
    return <video className="m-file-viewer-video" playsInline {...player} />
  if (mediaKind === 'audio') {
    return (
      <FileSummary path={path} icon={<IconFile kind="audio" size={40} />}>
        <audio className="m-file-viewer-audio" {...player} />
      </FileSummary>
    )
  }

  switch (kind) {
    case 'svg':
    case 'web':
      return (
        <ArtifactFrame
          title={path}
          kind="workspace-modal"
          label={path}
          content={content}
          url={previewUrl}
        />
      )
    // Two cases share the message: no address was given, or the browser could not draw what it
    // points to.
    case 'image':
      return previewUrl && !isDamaged ? (
        <img
          className="m-file-viewer-image"
          src={previewUrl}
          alt={path}
          onError={() => setDamaged(true)}
        />
      ) : (
        <Placeholder>{t('mobile.artifact.image_preview_failed')}</Placeholder>
      )
    // Content of only spaces and line breaks would render as a blank sheet, so it leaves the
    // switch and is reported as empty.
    case 'markdown':
      if (content.trim()) return <MarkdownNotePreview content={content} isStrangers />
      break
    // Not trimmed here: a text of three spaces is shown as it stands, and only one of length 0
    // falls through to the placeholder.
    case 'text':
      if (content) return <pre className="m-file-viewer-text">{content}</pre>
  }
  return <Placeholder>Empty file.</Placeholder>
}

/**
 * Names the file and says why it cannot be shown. A failed opening outweighs the other reasons;
 * after that, media is said not to play and anything else to have no preview.
 */
function NoPreview({ preview }: { preview: ArtifactPreviewState }) {
  const { t } = useI18n()
  const { path, mediaKind, mimeType, failed } = preview
  const reason = mediaKind ? 'vault.media_playback_failed' : 'vault.unsupported_preview'
  return (
    <FileSummary path={path} icon={<IconFile kind={mediaKind ?? 'other'} size={40} />}>
      <p className="m-placeholder-text">{t(failed ? 'chat.delivery_open_failed' : reason)}</p>
      {mimeType && <code className="m-file-viewer-type">{mimeType}</code>}
    </FileSummary>
  )
}

interface FileSummaryProps {
  path: string
  icon: ReactNode
  children: ReactNode
}

/**
 * Shows the last part of the path, or the whole path when that part comes out empty.
 */
const FileSummary = ({ path, icon, children }: FileSummaryProps) => (
  <div className="m-placeholder">
    {icon}
    <p className="m-placeholder-title">{deliveryBaseName(path) || path}</p>
    {children}
  </div>
)
