import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconChevronDown, IconFile } from '@/foundation/widgets/icons'
import { FileKindIcon } from '@/talk/files/FileKindIcon'
import { isHtmlFile, isPresentationFile } from '@/talk/files/file-types'
import '@/talk/files/turn-files.css'
import './artifact-fold.css'
import type { HarnessMirrorItem } from './workspace-mirror'

interface ArtifactFoldProps {
  items: HarnessMirrorItem[]
  onOpen: (item: HarnessMirrorItem) => void
}

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1) || path

/** The files that a reply wrote on the computer, folded until the user wants them. */
export function ArtifactFold({ items, onOpen }: ArtifactFoldProps) {
  const { t } = useI18n()
  const [isOpen, setIsOpen] = useState(false)
  const kindOf = (path: string) => {
    if (isHtmlFile(path)) return 'HTML'
    return isPresentationFile(path) ? 'PPT' : t('panel.workspace')
  }
  return (
    <div className="m-artifact-fold">
      <button
        type="button"
        className="m-quiet-toggle"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <IconFile size={15} />
        {t('mobile.artifact.files_count', { count: items.length })}
        <IconChevronDown size={14} />
      </button>
      {isOpen && (
        <div className="m-turn-files">
          {items.map((item) => (
            <button
              key={item.path}
              type="button"
              className="m-turn-file"
              onClick={(event) => {
                event.stopPropagation()
                onOpen(item)
              }}
            >
              <span className="m-turn-file-icon">
                <FileKindIcon path={item.path} />
              </span>
              <span className="m-turn-file-texts">
                <span className="m-turn-file-title">{nameOf(item.path)}</span>
                <span className="m-turn-file-detail">{kindOf(item.path)}</span>
              </span>
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
