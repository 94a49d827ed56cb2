import type { ReactNode } from 'react'
import { platformName } from '@/platform/platform-name'
import type { Composer } from '@/talk/composer/use-composer'
import { type FileSource, useFileInputs } from './use-file-inputs'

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
