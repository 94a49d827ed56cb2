import { useEffect, useState } from 'react'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { looksBinaryText } from '@/foundation/values/file-kinds'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { ArtifactFrame } from '@/talk/artifact/ArtifactFrame'
import { isHtmlFile, isImagePath, isSvgFile } from '@/talk/files/file-types'
import '@/talk/files/file-viewer.css'
import type { WorkspaceFilePreview } from './workspace-files'

/** The late click of the tap that opened the file must not close it; Back and Escape do at once. */
const LATE_CLICK_MS = 400

interface WorkspaceFileModalProps {
  artifact: WorkspaceFilePreview
  onClose: () => void
}

/** A file of the computer, over the conversation. */
export function WorkspaceFileModal({ artifact, onClose }: WorkspaceFileModalProps) {
  const { t } = useI18n()
  const [takesClicks, setTakesClicks] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setTakesClicks(true), LATE_CLICK_MS)
    return () => clearTimeout(timer)
  }, [])
  const { path, content, previewUrl } = artifact
  const isDrawing = isSvgFile(path, content)
  const isPage = isHtmlFile(path)
  const isImage = isImagePath(path)
  const badge = () => {
    if (isDrawing) return 'SVG'
    if (isPage) return t('mobile.artifact.badge_web')
    return t(isImage ? 'mobile.artifact.badge_image' : 'mobile.artifact.badge_preview')
  }
  const body = () => {
    if (isDrawing || isPage) {
      const tags = { title: path, kind: 'computer-workspace-modal', label: path }
      return <ArtifactFrame {...tags} content={content} url={previewUrl} />
    }
    if (isImage && previewUrl) {
      return <img className="m-file-viewer-image" src={previewUrl} alt={path} />
    }
    if (!content) return <Placeholder>Empty file.</Placeholder>
    if (looksBinaryText(content)) return <Placeholder>{t('vault.unsupported_preview')}</Placeholder>
    return <pre className="m-file-viewer-text">{content}</pre>
  }
  return (
    <ModalDialog
      kind="sheet"
      level="viewer"
      className={`m-file-viewer${isDrawing || isPage ? ' is-page' : ''}`}
      title={
        <span className="m-file-viewer-title">
          <span className="m-tag">{badge()}</span>
          <bdi className="m-file-viewer-path">{path}</bdi>
        </span>
      }
      titleEnd={
        <IconButton label={t('common.close')} onClick={() => takesClicks && onClose()}>
          <IconClose size={20} />
        </IconButton>
      }
      ignoreBackdrop={!takesClicks}
      onClose={onClose}
    >
      {body()}
    </ModalDialog>
  )
}
