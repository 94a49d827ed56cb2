import { type AsrAuth, type AsrQuota, AsrQuotaExceededError } from '@/api/speech-credentials'
import { errorText } from '@/foundation/async/error-text'
import type { Translate } from '@/foundation/i18n/translate'
import { awaitLongPress, followPointer } from '@/foundation/layout/long-press'
import { readLocal, writeLocal } from '@/foundation/state/local-store'
import { createStore, type Store } from '@/foundation/state/store'
import { IS_ANDROID } from '@/platform/platform-name'
import { StreamingAsrSession } from './speech-session'

/** Finishing: the finger is lifted, and the last words are still being understood. */
export type HoldState = 'idle' | 'connecting' | 'listening' | 'cancelling' | 'finishing'

/** What the release does with the text. */
export type HoldAction = 'send' | 'fill'

export interface HoldToTalkState {
  holdState: HoldState
  holdAction: HoldAction
  liveText: string
  /** From 0 to 1. */
  micLevel: number
  errorToast: string | null
  quotaBanner: boolean
  micPurposeVisible: boolean
}

export interface HoldToTalkOptions {
  auth: AsrAuth | null
  enabled: boolean
  quotaExceeded: boolean
  /** These two are called as soon as the user has spoken. The last words come a moment later, or none. */
  onFillDraft: (text: Promise<string>) => void
  onSendText: (text: Promise<string>) => void
  onCredentialIssued: (quota: AsrQuota | undefined) => void
  onQuotaExceededFromServer: (quota: AsrQuota | null) => void
}

const VOICE_HOLD_DELAY_MS = 420
const VOICE_HOLD_TOLERANCE_PX = 18
const VOICE_CANCEL_DRAG_PX = 72
const LEVEL_PERIOD_MS = 80
const ERROR_TOAST_MS = 2600
const QUOTA_BANNER_MS = 3200

const NOT_HELD = { holdState: 'idle', liveText: '', micLevel: 0, micPurposeVisible: false } as const

/** The one press that is under way. */
interface Hold {
  session: StreamingAsrSession
  /** Ends its listeners and timers. */
  end: () => void
}

export interface HoldToTalk {
  store: Store<HoldToTalkState>
  /** For a place that is there to be spoken to. */
  beginHold: (event: PressEvent, action: HoldAction) => void
  /** For a field: a long press on it starts to listen. Gives the function that ends that. */
  bindInputLongPress: (
    element: HTMLElement | null,
    options: { disabled?: boolean; action?: HoldAction },
  ) => () => void
  /** Drops what is being said; what has been said goes on its way. */
  cancel: () => void
}

type HeldPointer = Pick<PointerEvent, 'pointerId' | 'clientY'>
type PressEvent = HeldPointer & Pick<Event, 'preventDefault' | 'stopPropagation'>

const holdsText = (element: HTMLElement) =>
  element instanceof HTMLTextAreaElement && element.value.trim() !== ''

/** Listens while the user holds a finger down. Reads the options anew for every press. */
export function createHoldToTalk(options: () => HoldToTalkOptions & { t: Translate }): HoldToTalk {
  const store = createStore<HoldToTalkState>({
    ...NOT_HELD,
    holdAction: 'send',
    errorToast: null,
    quotaBanner: false,
  })
  const showError = passingNotice(ERROR_TOAST_MS, (errorToast: string | null) =>
    store.set({ errorToast }),
  )
  const showQuotaBanner = passingNotice(QUOTA_BANNER_MS, (shown: true | null) =>
    store.set({ quotaBanner: shown === true }),
  )
  let held: Hold | null = null
  let finishing: StreamingAsrSession | null = null

  function letGo(hold: Hold): string {
    held = null
    hold.end()
    store.set(NOT_HELD)
    return hold.session.stop()
  }

  async function finish({ session, end }: Hold): Promise<string> {
    held = null
    end()
    finishing = session
    store.set({ holdState: 'finishing', micLevel: 0 })
    const waiting = new AbortController()
    // Who leaves the app may never come back to it. Heard first of all, for the draft is kept then.
    const whileWaiting = { signal: waiting.signal, capture: true }
    window.addEventListener('visibilitychange', endFinishing, whileWaiting)
    const text = await session.finish()
    waiting.abort()
    if (finishing === session) endFinishing()
    return text
  }

  /** What has been understood by then goes where it was meant to go. */
  function endFinishing(): void {
    if (!finishing) return
    finishing.stop()
    finishing = null
    store.set(NOT_HELD)
  }

  function report(error: unknown): void {
    if (error instanceof AsrQuotaExceededError) {
      options().onQuotaExceededFromServer(error.asr)
      showQuotaBanner(true)
    } else {
      showError(voiceErrorText(error, options().t))
    }
  }

  function begin(action: HoldAction, pointer: HeldPointer): void {
    const { auth, enabled, quotaExceeded, t } = options()
    if (quotaExceeded) showQuotaBanner(true)
    else if (!enabled || !auth) showError(t('chat.voice.need_login'))
    else if (!held) {
      endFinishing()
      listen(auth, action, pointer)
    }
  }

  function listen(auth: AsrAuth, action: HoldAction, pointer: HeldPointer): void {
    let isCancelled = false
    let isHeard = false
    const showState = () => {
      const state = isHeard ? 'listening' : 'connecting'
      store.set({ holdState: isCancelled ? 'cancelling' : state })
    }
    const whileHeld = <Args extends unknown[]>(handler: (...args: Args) => void) => {
      return (...args: Args) => {
        if (held === hold) handler(...args)
      }
    }
    const fail = (error: unknown) => {
      // After a short tap, only a spent quota is still worth a word.
      if (held !== hold && !(error instanceof AsrQuotaExceededError)) return
      console.warn('[ASR]', error)
      if (held === hold) {
        const text = letGo(hold)
        // What was understood by then must not go with the line.
        if (!isCancelled) options().onFillDraft(Promise.resolve(text))
      }
      report(error)
    }
    const session = new StreamingAsrSession(auth, {
      onPartial(liveText) {
        if (held === hold || finishing === session) store.set({ liveText })
      },
      onCredentialIssued: (quota) => options().onCredentialIssued(quota),
      onMicRequestPending: whileHeld((isPending) =>
        store.set({ micPurposeVisible: isPending && needsMicPurposeNotice() }),
      ),
      onStarted: whileHeld(() => {
        markMicPermissionGranted()
        isHeard = true
        showState()
      }),
      onError: fail,
    })

    const owner = new AbortController()
    const levelTimer = setInterval(
      () => store.set({ micLevel: session.getMicLevel() }),
      LEVEL_PERIOD_MS,
    )
    const hold: Hold = {
      session,
      end() {
        owner.abort()
        clearInterval(levelTimer)
      },
    }
    held = hold
    store.set({ holdAction: action })
    showState()

    const release = () => {
      if (isCancelled || !isHeard) {
        letGo(hold)
        return
      }
      const spoken = finish(hold)
      if (action === 'send') options().onSendText(spoken)
      else options().onFillDraft(spoken)
    }
    followPointer(pointer.pointerId, owner.signal, ({ type, clientY }) => {
      if (type !== 'pointermove') return release()
      isCancelled = pointer.clientY - clientY >= VOICE_CANCEL_DRAG_PX
      showState()
    })

    session.start().catch(fail)
  }

  const reacts = () => options().enabled || options().quotaExceeded

  return {
    store,
    beginHold(event, action) {
      if (!reacts()) return
      event.preventDefault()
      event.stopPropagation()
      begin(action, event)
    },
    bindInputLongPress(element, { disabled = false, action = 'fill' }) {
      if (!element || disabled) return () => {}
      let callOff = () => {}
      const onPointerDown = (event: PointerEvent) => {
        // In written text a long press places the caret.
        if (!reacts() || holdsText(element)) return
        callOff = awaitLongPress(event, {
          afterMs: VOICE_HOLD_DELAY_MS,
          tolerancePx: VOICE_HOLD_TOLERANCE_PX,
          onLongPress() {
            element.blur()
            begin(action, event)
          },
        })
      }
      element.addEventListener('pointerdown', onPointerDown)
      element.dataset.holdToTalk = ''
      return () => {
        callOff()
        element.removeEventListener('pointerdown', onPointerDown)
        delete element.dataset.holdToTalk
      }
    },
    cancel() {
      if (held) letGo(held)
      endFinishing()
      showError(null)
      showQuotaBanner(null)
    },
  }
}

/** Shows something for a while; shown anew, it stays as long again. */
function passingNotice<T>(durationMs: number, show: (notice: T | null) => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  return (notice: T | null): void => {
    clearTimeout(timer)
    show(notice)
    if (notice !== null) timer = setTimeout(() => show(null), durationMs)
  }
}

const GRANTED_KEY = 'orbel_mic_permission_granted'

/** Android's own question does not say what the microphone is for, so the app does, the first time. */
const needsMicPurposeNotice = (): boolean => IS_ANDROID && readLocal(GRANTED_KEY) !== '1'

const markMicPermissionGranted = (): void => {
  writeLocal(GRANTED_KEY, '1')
}

const MAX_CHARS = 80

/** Safari finds no microphone that would do where there is none at all. */
const NO_DEVICE = ['NotFoundError', 'OverconstrainedError']

/** Why nothing was understood, as far as that helps the user. */
function voiceErrorText(error: unknown, t: Translate): string {
  const { name = '' } = Object(error) as Partial<Error>
  if (NO_DEVICE.includes(name)) return t('chat.voice.no_device')
  const text = errorText(error).trim()
  if (/permission|notallowed|麦克风/i.test(text)) return t('chat.voice.permission_denied')
  const isTechnical = /websocket|credential|network|failed|asr|^error\b/i.test(text)
  return !text || isTechnical || text.length > MAX_CHARS ? t('chat.voice.error') : text
}
