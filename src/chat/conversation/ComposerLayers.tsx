import type { RefObject } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { modelLabel } from '@/foundation/models/model-choice'
import { findModelByName, formatMultiplier } from '@/foundation/models/model-entries'
import { reasoningEffortLabel, reasoningOptionsFor } from '@/foundation/models/reasoning-effort'
import { useStore } from '@/foundation/state/store'
import { IconCheck } from '@/foundation/widgets/icons'
import { ModelPickerPopover } from '@/talk/composer/ModelPickerPopover'
import type { Composer } from '@/talk/composer/use-composer'
import { AttachSheet, type FileSource } from './image-picking'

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

/** The models, and how hard the chosen one is to think where that can be said. */
function ModelOptions({ composer }: { composer: Composer }) {
  const { models, pickModel, store } = composer
  const chosen = useStore(store, ({ modelId }) => findModelByName(models, modelId))
  return (
    <ul>
      {models.map((model) => (
        <li key={model.name}>
          <Option
            chosen={model === chosen}
            label={modelLabel(model.name)}
            detail={formatMultiplier(model.multiplier)}
            onPick={() => pickModel(model.name)}
          />
          {model === chosen && <EffortOptions composer={composer} />}
        </li>
      ))}
    </ul>
  )
}

function EffortOptions({ composer }: { composer: Composer }) {
  const { t, locale } = useI18n()
  const { models, pickEffort, store } = composer
  const modelId = useStore(store, (state) => state.modelId)
  const chosen = useStore(store, (state) => state.effort)
  const options = reasoningOptionsFor(modelId, findModelByName(models, modelId)?.capabilities)
  if (!options) return null
  return (
    <fieldset className="m-picker-efforts">
      <legend>{t('chat.reasoning_effort')}</legend>
      {options.efforts.map((effort) => (
        <Option
          key={effort}
          chosen={effort === chosen}
          label={[
            reasoningEffortLabel(effort, locale.resolved),
            ...(effort === options.defaultEffort ? [t('chat.reasoning_default')] : []),
          ].join(' · ')}
          onPick={() => pickEffort(effort)}
        />
      ))}
    </fieldset>
  )
}

interface OptionProps {
  chosen: boolean
  label: string
  detail?: string
  onPick: () => void
}

const Option = ({ chosen, label, detail, onPick }: OptionProps) => (
  <button
    type="button"
    className="m-menu-item m-picker-option"
    aria-pressed={chosen}
    onClick={onPick}
  >
    <span className="m-picker-check">{chosen && <IconCheck size={18} />}</span>
    <span className="m-picker-name">{label}</span>
    {detail && <span className="m-picker-detail">{detail}</span>}
  </button>
)
