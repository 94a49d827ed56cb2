import { type ReactNode, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { InlineButton } from '@/foundation/markdown/InlineButton'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { formatDeliveryBytes } from '@/foundation/values/byte-sizes'
import { IconChevronRight, IconFile, IconFolder } from '@/foundation/widgets/icons'
import { deliveryBaseName } from '@/vault/workspace/workspace-paths'
import type { DeliveredFiles } from './DeliveryContext'
import { deliveryIconKind } from './delivered-file-kinds'

const DELIVERY_FOLDER_MAX_FILES = 30
const DELIVERY_FOLDER_OPEN_MAX = 6

interface DeliveryFolderCardProps {
  ctx: DeliveredFiles
  path: string
  label: string
  files: TurnArtifact[]
}

export function DeliveryFolderCard({ ctx, path, label, files }: DeliveryFolderCardProps) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(files.length <= DELIVERY_FOLDER_OPEN_MAX)
  const [openingPath, setOpeningPath] = useState('')
  const [failedPaths, setFailedPaths] = useState<string[]>([])
  const open = async (file: TurnArtifact) => {
    const { ref, path: filePath } = file
    setOpeningPath(filePath)
    const name = deliveryBaseName(filePath)
    const hasFailed = await ctx.openFile({ ref, name, artifact: file, workspaceFile: file }).then(
      () => false,
      () => true,
    )
    // Another one may have been tapped meanwhile.
    setOpeningPath((path) => (path === filePath ? '' : path))
    setFailedPaths((paths) => {
      const others = paths.filter((failed) => failed !== filePath)
      return hasFailed ? [...others, filePath] : others
    })
  }
  const size = formatDeliveryBytes(files.reduce((sum, file) => sum + file.bytes, 0))
  const folder = `${path.replace(/\/+$/, '')}/`
  const hidden = files.length - DELIVERY_FOLDER_MAX_FILES

  const stateOf = (file: TurnArtifact): string => {
    if (file.path === openingPath) return '…'
    if (failedPaths.includes(file.path)) return t('chat.delivery_open_failed')
    return formatDeliveryBytes(file.bytes)
  }

  return (
    <div className="m-folder-card">
      <button
        type="button"
        className="m-file-card"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <span className="m-file-card-icon">
          <IconFolder size={22} />
        </span>
        <span className="m-file-card-texts">
          <span className="m-file-card-name">{label}</span>
          <span className="m-file-card-meta">
            {t('chat.folder_card_meta', { count: files.length, size })}
          </span>
        </span>
        <IconChevronRight size={18} className="m-folder-card-arrow" />
      </button>
      {isOpen && (
        <ul className="m-folder-card-files">
          {files.slice(0, DELIVERY_FOLDER_MAX_FILES).map((file) => (
            <li key={file.path}>
              <button
                type="button"
                className="m-folder-card-file"
                title={file.path}
                disabled={file.path === openingPath}
                onClick={() => void open(file)}
              >
                <IconFile
                  size={18}
                  kind={deliveryIconKind(deliveryBaseName(file.path), file.mimeType)}
                />
                <span className="m-folder-card-name">
                  {file.path.startsWith(folder) ? file.path.slice(folder.length) : file.path}
                </span>
                <span className="m-file-card-meta">{stateOf(file)}</span>
              </button>
            </li>
          ))}
          {hidden > 0 && (
            <li className="m-folder-card-more">{t('chat.folder_card_more', { count: hidden })}</li>
          )}
        </ul>
      )}
    </div>
  )
}

interface DeliveryFileLinkProps extends DeliveryFolderCardProps {
  asCard: boolean
  children: ReactNode
}

/** A folder that was linked: as a card, or as words that show the card below them. */
export function DeliveryFileLink({ asCard, children, ...folder }: DeliveryFileLinkProps) {
  const [isShown, setShown] = useState(false)
  if (asCard) return <DeliveryFolderCard {...folder} />
  return (
    <>
      <InlineButton aria-expanded={isShown} onClick={() => setShown(!isShown)}>
        {children}
      </InlineButton>
      {isShown && <DeliveryFolderCard {...folder} />}
    </>
  )
}
