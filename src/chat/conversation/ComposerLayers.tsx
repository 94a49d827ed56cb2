import type { RefObject } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { ModelPickerPopover } from '@/talk/composer/ModelPickerPopover'
import type { Composer } from '@/talk/composer/use-composer'
import { AttachSheet } from './AttachSheet'
import { ModelOptions } from './ModelOptions'
import type { FileSource } from './use-file-inputs'

interface ComposerLayersProps {
  composer: Composer
  shellRef: RefObject<HTMLElement | null>
  pickFrom: (source: FileSource) => void
}

/** What opens above the composer when one of its buttons is pressed. */
export function ComposerLayers({ composer, shellRef, pickFrom }: ComposerLayersProps) {
  const { t } = useI18n()
  const opened = useStore(composer.store, (state) => state.opened)
  const close = () => composer.store.set({ opened: null })

  if (opened === 'attachments') return <AttachSheet onPick={pickFrom} onClose={close} />
  if (opened !== 'models') return null
  return (
    <ModelPickerPopover title={t('chat.model_picker')} anchorRef={shellRef} onClose={close}>
      <ModelOptions composer={composer} />
    </ModelPickerPopover>
  )
}
