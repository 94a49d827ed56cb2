import { type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { CloudAuth } from '@/api/http/client-headers'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import { useStore } from '@/foundation/state/store'
import { IconExpand, IconKeyboard, IconPointer } from '@/foundation/widgets/icons'
import { Spinner } from '@/foundation/widgets/Spinner'
import { createDesktopViewApi } from './desktop-api'
import type { InputState } from './desktop-input-socket'
import './desktop-view.css'
import {
  createLiveViewSession,
  type LiveViewSession,
  type LiveViewState,
} from './live-view-session'
import { type RemoteControl, useRemoteControl } from './use-remote-control'

const VIEW_PHASE_LABELS = {
  opening: 'desktop_view.phase_opening',
  joining: 'desktop_view.phase_joining',
  waiting: 'desktop_view.phase_waiting',
  playing: 'desktop_view.phase_playing',
  error: 'desktop_view.phase_error',
} as const satisfies Record<LiveViewState['phase'], string>

const INPUT_STATE_LABELS = {
  connecting: 'desktop_view.input_connecting',
  open: 'desktop_view.input_open',
  closed: 'desktop_view.input_closed',
  gone: 'desktop_view.input_gone',
} as const satisfies Record<InputState, string>

/** A view never changes its screen: whoever shows it makes a new one for the next. */
interface ScreenProps {
  auth: CloudAuth
  screenId: string
}

/** One look at a screen, and the element that its picture appears in. */
function useLiveView({ auth, screenId }: ScreenProps, isCompact: boolean, startsInControl = false) {
  const picture = useRef<HTMLDivElement>(null)
  const [session] = useState(() =>
    createLiveViewSession({
      api: createDesktopViewApi(auth, screenId),
      isCompact,
      startsInControl,
      getElement: () => picture.current,
    }),
  )
  useEffect(() => session.start(), [session])
  const state = useStore(session.store, (now) => now)
  // Nobody works on what they don't see, nor does it have a pace. Control comes back with the picture.
  const view = state.phase === 'error' ? { ...state, hasInput: false, stats: {} } : state
  return { picture, session, view }
}

interface CompactLiveViewProps extends ScreenProps {
  onOpen: () => void
  onDisconnect: () => void
}

/** The picture alone; a tap opens it large. */
export function CompactLiveView({ onOpen, onDisconnect, ...screen }: CompactLiveViewProps) {
  const { t } = useI18n()
  const { picture, view } = useLiveView(screen, true)
  return (
    <div className="m-live-view is-compact">
      <button type="button" className="m-live-stage" onClick={onOpen}>
        <div ref={picture} className="m-live-picture" />
        <PhaseNotice view={view} />
        {view.phase === 'playing' && (
          <span className="m-live-hint">
            <IconExpand size={16} />
            {t('desktop_view.open')}
          </span>
        )}
      </button>
      <div className="m-live-status">
        <span>{t(VIEW_PHASE_LABELS[view.phase])}</span>
        <button type="button" className="m-button is-small is-quiet" onClick={onDisconnect}>
          {t('panel.screen.disconnect')}
        </button>
      </div>
    </div>
  )
}

interface DesktopLiveViewProps extends ScreenProps {
  /** The user wants to work on it, not only to watch. */
  defaultControl?: boolean
  /** Where the button stands that hands control back. */
  actionsSlot: HTMLElement | null
}

/** A screen of the cloud computer, as it is now, on which the user may take control. */
export function DesktopLiveView({ defaultControl, actionsSlot, ...screen }: DesktopLiveViewProps) {
  const { t } = useI18n()
  const { picture, session, view } = useLiveView(screen, false, defaultControl)
  const control = useRemoteControl(session, view, picture)
  const { canTakeOver, isInteractive, isTyping, showsHint } = control
  const { phase, hasInput, hasControl, inputState } = view
  const isReady = inputState === 'open'
  const states = [
    isInteractive && 'is-interactive',
    isInteractive && isTyping && 'is-typing',
    canTakeOver && isReady && 'is-clickable',
  ]
  return (
    <div className="m-live-view">
      <div className="m-live-stage">
        <div ref={picture} className="m-live-picture" />
        <div
          className={`m-live-overlay ${states.filter(Boolean).join(' ')}`}
          {...control.overlayProps}
        >
          {phase === 'playing' && canTakeOver && (
            <button type="button" className={`m-live-hint ${showsHint ? 'is-shown' : ''}`}>
              <IconPointer size={16} />
              {t(
                isReady ? 'desktop_view.take_over' : INPUT_STATE_LABELS[inputState ?? 'connecting'],
              )}
            </button>
          )}
          <textarea
            className="m-live-field"
            aria-label={t('desktop_view.keyboard')}
            tabIndex={hasControl ? 0 : -1}
            autoCapitalize="off"
            autoComplete="off"
            autoCorrect="off"
            spellCheck={false}
            {...control.fieldProps}
          />
        </div>
        <PhaseNotice view={view} />
      </div>
      <StatusLine view={view} control={control} session={session} />
      {hasInput &&
        hasControl &&
        actionsSlot &&
        createPortal(
          <button
            type="button"
            className="m-button is-small m-live-release"
            title={t('desktop_view.release_hint')}
            onClick={control.release}
          >
            <span className="m-live-dot" />
            <span className="m-live-controlling">{t('desktop_view.controlling')}</span>
            <b>{t('desktop_view.release')}</b>
          </button>,
          actionsSlot,
        )}
    </div>
  )
}

/** Stands over the picture while there is none, or an old one. */
function PhaseNotice({ view: { phase, detail, stream } }: { view: LiveViewState }) {
  const { t } = useI18n()
  if (phase === 'playing') return null
  return (
    <div className={`m-live-notice ${phase === 'error' ? 'is-error' : ''}`} role="status">
      {phase !== 'error' && <Spinner />}
      <span>{t(VIEW_PHASE_LABELS[phase])}</span>
      {detail && <small>{failureText(t, detail)}</small>}
      {stream?.lastError && (
        <small className="is-warning">{failureText(t, stream.lastError)}</small>
      )}
    </div>
  )
}

interface StatusLineProps {
  view: LiveViewState
  control: RemoteControl
  session: LiveViewSession
}

function StatusLine({ view, control, session }: StatusLineProps) {
  const { t } = useI18n()
  const { phase, hasInput, hasControl, inputState, inputError } = view
  const inputLabel = inputState ? INPUT_STATE_LABELS[inputState] : 'desktop_view.input_none'
  const isReady = inputState === 'open'
  return (
    <div className="m-live-status">
      <span>{[t(VIEW_PHASE_LABELS[phase]), ...measured(view)].join(' · ')}</span>
      {hasInput && (!isReady || hasControl) && (
        <Chip tone={isReady ? 'good' : 'warning'}>{t(inputLabel)}</Chip>
      )}
      {phase !== 'opening' && phase !== 'error' && !hasInput && (
        <Chip>{t('desktop_view.view_only')}</Chip>
      )}
      {inputError && <Chip tone="warning">{inputError}</Chip>}
      {control.isInteractive && (
        <button
          type="button"
          className="m-button is-small"
          aria-pressed={control.isTyping}
          // Pressing it would take the focus from the field, and close the keyboard before the click.
          onMouseDown={(event) => event.preventDefault()}
          onClick={control.toggleKeyboard}
        >
          <IconKeyboard size={16} />
          {t('desktop_view.keyboard')}
        </button>
      )}
      {phase === 'error' && (
        <button type="button" className="m-button is-small" onClick={session.reopen}>
          {t('desktop_view.reconnect')}
        </button>
      )}
    </div>
  )
}

const Chip = ({ tone = '', children }: { tone?: 'good' | 'warning' | ''; children: ReactNode }) => (
  <span className={`m-live-chip ${tone && `is-${tone}`}`}>{children}</span>
)

/** What is known of the stream, of all that a service may leave out. */
function measured({ stats: { width, height, fps, kbps, rttMs } }: LiveViewState): string[] {
  return [
    width && height ? `${width}×${height}` : '',
    fps === undefined ? '' : `${fps}fps`,
    kbps === undefined ? '' : `${Math.round(kbps)}kbps`,
    rttMs === undefined ? '' : `rtt ${rttMs}ms`,
  ].filter(Boolean)
}
