import { type ComponentProps, type ComponentType, type ReactNode, useRef } from 'react'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconCamera, IconFile, IconImage, type IconProps } from '@/foundation/widgets/icons'
import { platformName } from '@/platform/platform-name'
import type { Composer } from '@/talk/composer/use-composer'

const INPUTS = {
  camera: { accept: 'image/*', capture: 'environment' },
  photo: { accept: 'image/*', multiple: true },
  file: {},
} satisfies Record<string, ComponentProps<'input'>>

export type FileSource = keyof typeof INPUTS

const FILE_SOURCES = Object.keys(INPUTS) as FileSource[]

/** Lets the user pick files by the phone's own means, which open only through inputs of the page. */
function useFileInputs(onPick: (files: File[]) => void) {
  const inputs = useRef<Partial<Record<FileSource, HTMLInputElement | null>>>({})
  return {
    open: (source: FileSource) => inputs.current[source]?.click(),
    inputs: FILE_SOURCES.map((source) => (
      <input
        key={source}
        ref={(input) => {
          inputs.current[source] = input
        }}
        type="file"
        hidden
        {...INPUTS[source]}
        onChange={({ currentTarget }) => {
          onPick([...(currentTarget.files ?? [])])
          // Or the same file could not be picked again.
          currentTarget.value = ''
        }}
      />
    )),
  }
}

interface ImagePicking {
  /** Must be on the page for the phone's pickers to open. */
  inputs: ReactNode
  offerSources: () => void
  pickFrom: (source: FileSource) => void
}

/** How images get into the message that is being written. */
export function useImagePicking(composer: Composer): ImagePicking {
  const files = useFileInputs((picked) => void composer.attachImages(picked))
  const pickFrom = (source: FileSource) => {
    composer.store.set({ opened: null })
    if (source === 'file' || composer.hasImageRoom()) files.open(source)
  }
  return {
    inputs: files.inputs,
    pickFrom,
    offerSources() {
      // There the phone itself asks where the photos come from.
      if (platformName === 'ios') pickFrom('photo')
      else composer.store.set({ opened: 'attachments' })
    },
  }
}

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
