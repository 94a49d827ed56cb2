import { Fragment, type RefObject } from 'react'
import { useStore } from '@/foundation/state/store'
import { IconCheck } from '@/foundation/widgets/icons'
import { ModelPickerPopover } from '@/talk/composer/ModelPickerPopover'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { ComputerChat } from '../screen/computer-chat'
import { currentModel } from '../sending/composer-state'

interface ComputerModelPickerProps {
  chat: ComputerChat
  anchorRef: RefObject<HTMLElement | null>
}

/** The models that the computer offers, and how hard the chosen one is to think. */
export function ComputerModelPicker({ chat: { core }, anchorRef }: ComputerModelPickerProps) {
  const { composer, store } = core
  const catalog = useStore(store, (state) => state.catalog)
  const { modelId, effort } = useStore(composer, (state) => state)
  if (!catalog) return null
  const { models } = catalog
  const chosen = currentModel(catalog, modelId)
  const efforts = chosen?.reasoningEfforts ?? []
  const close = { isPickerOpen: false }
  return (
    <ModelPickerPopover
      title={COMPUTER_TEXTS.models}
      anchorRef={anchorRef}
      onClose={() => composer.set(close)}
    >
      {models.length === 0 && <p className="m-picker-title">{COMPUTER_TEXTS.noModels}</p>}
      {models.map((model) => (
        <Fragment key={model.id}>
          <Option
            isChosen={model === chosen}
            name={model.name || model.modelId || model.id}
            detail={model.multiplier === undefined ? undefined : `${model.multiplier}x`}
            onPick={() =>
              composer.set({
                ...close,
                modelId: model.id,
                effort: model.defaultReasoningEffort ?? '',
              })
            }
          />
          {model === chosen && efforts.length > 0 && (
            <fieldset className="m-picker-efforts">
              <legend>{COMPUTER_TEXTS.reasoningEffort}</legend>
              {efforts.map((option) => (
                <Option
                  key={option}
                  isChosen={option === effort}
                  name={option}
                  detail={option === effort ? COMPUTER_TEXTS.current : undefined}
                  onPick={() => composer.set({ ...close, effort: option })}
                />
              ))}
            </fieldset>
          )}
        </Fragment>
      ))}
    </ModelPickerPopover>
  )
}

interface OptionProps {
  isChosen: boolean
  name: string
  detail?: string
  onPick: () => void
}

const Option = ({ isChosen, name, detail, onPick }: OptionProps) => (
  <button
    type="button"
    className="m-menu-item m-picker-option"
    aria-pressed={isChosen}
    onClick={onPick}
  >
    <span className="m-picker-check">{isChosen && <IconCheck size={18} />}</span>
    <span className="m-picker-name">{name}</span>
    {detail && <span className="m-picker-detail">{detail}</span>}
  </button>
)
