import {
  type CSSProperties,
  type PointerEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { useClosingAnimation } from '@/foundation/dialogs/closing-animation'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconWaveform } from '@/foundation/widgets/icons'
import type { HoldAction, HoldState } from './hold-to-talk'
import './voice.css'

/** The lowest that the bars get; the loudest voice fills them all. */
const BARS = [0.25, 0.35, 0.2, 0.4, 0.3]

interface HoldProps {
  holdState: HoldState
  liveText: string
  /** From 0 to 1. */
  level: number
  /** What the release does. */
  mode: HoldAction
}

const STATE_TEXTS = {
  idle: 'chat.voice.hold_to_talk',
  connecting: 'chat.voice.connecting',
  cancelling: 'chat.voice.release_to_cancel',
  finishing: 'chat.voice.finishing',
} as const

interface VoiceHoldPanelProps extends HoldProps {
  onPointerDown?: (event: PointerEvent) => void
}

/** Where the user speaks. What was understood stands above the finger, where it can be read. */
export function VoiceHoldPanel(props: VoiceHoldPanelProps) {
  const { holdState, liveText, level, mode, onPointerDown } = props
  const { t } = useI18n()
  const releaseText = mode === 'send' ? 'chat.voice.release_to_send' : 'chat.voice.release_to_fill'
  return (
    <div className={`m-voice-panel is-${holdState}`} onPointerDown={onPointerDown}>
      {liveText && (
        <p className="m-voice-text">
          <span>{liveText}</span>
        </p>
      )}
      {holdState === 'idle' ? (
        <IconWaveform size={24} />
      ) : (
        <span className="m-voice-meter" style={{ '--m-level': level } as CSSProperties}>
          {BARS.map((lowest) => (
            <i key={lowest} style={{ '--m-lowest': lowest } as CSSProperties} />
          ))}
        </span>
      )}
      <span className="m-voice-state" role="status">
        {t(holdState === 'listening' ? releaseText : STATE_TEXTS[holdState])}
      </span>
      <span className="m-voice-hint">{t('chat.voice.slide_up_cancel')}</span>
    </div>
  )
}

interface VoiceOverlayProps extends HoldProps {
  /** It stands above this. */
  anchorRef: RefObject<HTMLElement | null>
}

/** Shows over the app that a field is being spoken to. */
export const VoiceOverlay = (props: VoiceOverlayProps) =>
  props.holdState === 'idle' ? null : <OpenOverlay {...props} />

function OpenOverlay({ anchorRef, ...hold }: VoiceOverlayProps) {
  const layer = useRef<HTMLDivElement>(null)
  useClosingAnimation(layer)

  useLayoutEffect(() => {
    const viewport = window.visualViewport
    const place = () => {
      const top = anchorRef.current?.getBoundingClientRect().top
      const bottom = top === undefined ? '' : `${voiceOverlayBottom(top)}px`
      layer.current?.style.setProperty('padding-bottom', bottom)
    }
    place()
    const owner = new AbortController()
    const { signal } = owner
    window.addEventListener('resize', place, { signal })
    viewport?.addEventListener('resize', place, { signal })
    viewport?.addEventListener('scroll', place, { signal })
    return () => owner.abort()
  }, [anchorRef])

  return createPortal(
    <div ref={layer} className={`m-voice-overlay is-${hold.holdState}`}>
      <VoiceHoldPanel {...hold} />
    </div>,
    document.body,
  )
}

function voiceOverlayBottom(anchorTop: number, gap = 10): number {
  const viewport = window.visualViewport
  const visibleBottom = viewport ? viewport.offsetTop + viewport.height : window.innerHeight
  return Math.max(12, Math.round(visibleBottom - anchorTop + gap))
}

/** Says why the phone asks for the microphone. */
export function MicPurposeNotice() {
  const { t } = useI18n()
  return createPortal(
    <div className="m-mic-purpose" role="status">
      <b>{t('chat.voice.mic_purpose_title')}</b>
      <p>{t('chat.voice.mic_purpose_body')}</p>
    </div>,
    document.body,
  )
}
