import type { ComponentType } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconCamera, IconFile, IconImage, type IconProps } from '@/foundation/widgets/icons'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { FILE_SOURCES, type FileSource } from './use-file-inputs'

const ICONS: Record<FileSource, ComponentType<IconProps>> = {
  camera: IconCamera,
  photo: IconImage,
  file: IconFile,
}

interface AttachSheetProps {
  onPick: (source: FileSource) => void
  onClose: () => void
}

/** Where an image for the message comes from. */
export function AttachSheet({ onPick, onClose }: AttachSheetProps) {
  const { t } = useI18n()
  return (
    <ModalDialog kind="sheet" label={t('chat.attach.photo')} onClose={onClose}>
      <div className="m-attach-tiles">
        {FILE_SOURCES.map((source) => {
          const Icon = ICONS[source]
          return (
            <button
              key={source}
              type="button"
              className="m-attach-tile"
              onClick={() => onPick(source)}
            >
              <Icon size={26} />
              {t(`chat.attach.${source}`)}
            </button>
          )
        })}
      </div>
    </ModalDialog>
  )
}
