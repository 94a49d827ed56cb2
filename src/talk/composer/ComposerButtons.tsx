import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { awaitLongPress } from '@/foundation/layout/long-press'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconArrowUp, IconBolt, IconChevronDown, IconPlus } from '@/foundation/widgets/icons'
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

/** On a slow line the reply runs on for seconds after the tap: the mark blinks, so that it shows. */
export function StopButton({ label = 'Stop', onStop }: { label?: string; onStop: () => void }) {
  const [taps, setTaps] = useState(0)
  return (
    <button
      type="button"
      className="m-composer-send is-stop"
      aria-label={label}
      title={label}
      onClick={() => {
        setTaps(taps + 1)
        onStop()
      }}
    >
      <span key={taps} className={`m-composer-stop-mark ${taps > 0 ? 'is-asked' : ''}`} />
    </button>
  )
}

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
      aria-haspopup="dialog"
      aria-expanded={props.modelExpanded ?? false}
      onClick={props.onModelClick}
    >
      <span className="sr-only">{t('chat.model_picker')}: </span>
      <span className="m-composer-chip-text">{props.modelLabel}</span>
      <IconChevronDown size={14} />
    </button>
  )
}

const LONG_PRESS_MS = 450
const MOVE_TOLERANCE_PX = 10
const HINT_MS = 3000

type InstantToggleProps = Pick<
  ChatComposerProps,
  'instantActive' | 'instantLabel' | 'instantHint' | 'instantDisabled' | 'onInstantToggle'
>

/** Switches to quick replies; a long press tells what that means. */
export function InstantToggle(props: InstantToggleProps) {
  const { t } = useI18n()
  const { instantHint, onInstantToggle } = props
  const { isShown, ...pressHandlers } = useHintOnLongPress(instantHint !== undefined)
  if (!onInstantToggle) return null
  return (
    <>
      <button
        type="button"
        className="m-composer-chip"
        aria-pressed={props.instantActive ?? false}
        title={instantHint}
        disabled={props.instantDisabled}
        onClick={onInstantToggle}
        {...pressHandlers}
      >
        <IconBolt size={16} />
        <span className="m-composer-chip-text">
          {props.instantLabel ?? t('mobile.composer.instant')}
        </span>
      </button>
      {isShown && (
        <p className="m-toast m-composer-hint" role="status">
          {instantHint}
        </p>
      )}
    </>
  )
}

function useHintOnLongPress(hasHint: boolean) {
  const [isShown, setIsShown] = useState(false)
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(hiding.current), [])

  return {
    isShown,
    onPointerDown({ nativeEvent }: PointerEvent) {
      // A mouse has the title.
      if (!hasHint || nativeEvent.pointerType === 'mouse') return
      awaitLongPress(nativeEvent, {
        afterMs: LONG_PRESS_MS,
        tolerancePx: MOVE_TOLERANCE_PX,
        onLongPress() {
          setIsShown(true)
          clearTimeout(hiding.current)
          hiding.current = setTimeout(() => setIsShown(false), HINT_MS)
        },
      })
    },
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
  }
}
