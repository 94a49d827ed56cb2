import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconArrowUp, IconChevronDown, IconPlus } from '@/foundation/widgets/icons'
import type { ChatComposerProps } from './composer-props'

type AttachButtonProps = Pick<
  ChatComposerProps,
  'attachAriaLabel' | 'attachDisabled' | 'onAttachClick'
>

export const AttachButton = (props: AttachButtonProps) => (
  <IconButton
    label={props.attachAriaLabel ?? 'Attach'}
    disabled={props.attachDisabled}
    onClick={props.onAttachClick}
  >
    <IconPlus size={24} />
  </IconButton>
)

interface SendButtonProps {
  label?: string
  disabled: boolean
  onSend: () => void
}

export const SendButton = ({ label = 'Send', disabled, onSend }: SendButtonProps) => (
  <button
    type="button"
    className="m-composer-send"
    aria-label={label}
    disabled={disabled}
    onClick={onSend}
  >
    <IconArrowUp size={20} strokeWidth={2.25} />
  </button>
)

export const StopButton = ({ label = 'Stop', onStop }: { label?: string; onStop: () => void }) => (
  <button
    type="button"
    className="m-composer-send is-stop"
    aria-label={label}
    title={label}
    onClick={onStop}
  >
    <span className="m-composer-stop-mark" />
  </button>
)

type ModelButtonProps = Pick<
  ChatComposerProps,
  'modelLabel' | 'modelExpanded' | 'onModelClick' | 'showModelSelector'
>

export function ModelButton(props: ModelButtonProps) {
  const { t } = useI18n()
  if (props.showModelSelector === false) return null
  return (
    <button
      type="button"
      className="m-composer-chip m-composer-model"
      aria-label={t('chat.model_picker')}
      aria-haspopup="dialog"
      aria-expanded={props.modelExpanded ?? false}
      onClick={props.onModelClick}
    >
      <span className="m-composer-chip-text">{props.modelLabel}</span>
      <IconChevronDown size={14} />
    </button>
  )
}
