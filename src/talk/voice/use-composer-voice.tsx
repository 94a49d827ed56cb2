import {
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { notifyKeyboardFocus } from '@/foundation/layout/keyboard-focus'
import { useStore } from '@/foundation/state/store'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconKeyboard, IconWaveform } from '@/foundation/widgets/icons'
import type { ComposerMode, VoiceSlot } from '../composer/composer-props'
import {
  createHoldToTalk,
  type HoldToTalk,
  type HoldToTalkOptions,
  type HoldToTalkState,
} from './hold-to-talk'
import { MicPurposeNotice, VoiceHoldPanel, VoiceOverlay } from './VoiceViews'

interface ComposerVoiceOptions {
  mode: ComposerMode
  setMode: (mode: ComposerMode) => void
  draft: string
  hasImages: boolean
  /** Whoever may write may also speak, also while a reply runs. */
  mayWrite: boolean
  shellRef: RefObject<HTMLElement | null>
  inputRef: RefObject<HTMLTextAreaElement | null>
  changeDraft: (change: (draft: string) => string) => void
  /** Shows the text field, and the phone's keyboard with it. */
  openEdit: () => void
  /** Says false when the text can't be sent: it waits in the draft then. */
  onSendText: (text: Promise<string>) => Promise<boolean>
}

/** What a composer needs to be spoken to. */
interface ComposerVoice {
  /** Absent where the account has no speech recognition. */
  slot: VoiceSlot | undefined
  idleRef: RefObject<HTMLButtonElement | null>
  isHolding: boolean
  errorToast: string | null
  /** Above the composer. */
  banner: ReactNode
  /** Over the app. */
  layers: ReactNode
}

export function useComposerVoice(options: ComposerVoiceOptions): ComposerVoice {
  const { mode, setMode, draft, hasImages, mayWrite, shellRef, inputRef } = options
  const { t } = useI18n()
  const client = useClient()
  useSyncExternalStore(client.onAuthStateChanged, client.getAsrStatus)
  const isAvailable = client.isAsrFeatureAvailable()
  const mayListen = isAvailable && mayWrite
  const quotaExceeded = isAvailable && client.isAsrQuotaExceeded()
  const idleRef = useRef<HTMLButtonElement>(null)

  /** Called when the user has spoken: from then on they may type, before the last words are there. */
  async function fillDraft(spoken: Promise<string>, showField: () => void): Promise<void> {
    const draftBefore = draft
    const words = await spoken
    if (!words) return
    options.changeDraft((draft) => insertSpoken(draft, words, draftBefore))
    // The user may have left by now.
    if (shellRef.current) showField()
  }

  const hold = useHoldToTalk({
    auth: client.getAsrCredentialAuth(),
    enabled: mayListen,
    quotaExceeded,
    onFillDraft: (spoken) => void fillDraft(spoken, options.openEdit),
    onSendText(spoken) {
      const unsent = options.onSendText(spoken).then((isSent) => (isSent ? '' : spoken))
      void fillDraft(unsent, () => setMode('edit'))
    },
    onCredentialIssued: client.noteAsrCredentialIssued,
    onQuotaExceededFromServer(status) {
      const known = client.getAsrStatus()
      const usedUp = known && { ...known, remaining: 0, used: Math.max(known.used, known.limit) }
      client.setAsrStatus(status ?? usedUp)
    },
  })
  const { holdState, holdAction, liveText, micLevel, bindInputLongPress } = hold

  const canSpeakToLine = mode === 'idle' && mayListen
  useEffect(
    () => bindInputLongPress(idleRef.current, { disabled: !canSpeakToLine, action: 'send' }),
    [bindInputLongPress, canSpeakToLine],
  )
  const canSpeakToField = mode === 'edit' && mayListen
  useEffect(
    () => bindInputLongPress(inputRef.current, { disabled: !canSpeakToField }),
    [bindInputLongPress, canSpeakToField, inputRef],
  )
  useEffect(() => {
    if (mode === 'voice' && !mayListen) setMode('idle')
  }, [mode, mayListen, setMode])

  const shown = { holdState, liveText, level: micLevel }
  const slot: VoiceSlot = {
    available: true,
    quotaExceeded,
    toggleLabel: t('chat.voice.toggle'),
    onOpenVoice() {
      notifyKeyboardFocus(false)
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      setMode('voice')
    },
    idleIcon: <IconWaveform size={22} />,
    panel: (
      <section aria-label={t('chat.voice.panel')}>
        <VoiceHoldPanel
          {...shown}
          mode="send"
          onPointerDown={(event) => hold.beginHold(event, 'send')}
        />
      </section>
    ),
    toolbarLeading: (
      <IconButton
        label={t('chat.voice.toggle')}
        aria-pressed="true"
        onClick={() => setMode(draft.trim() || hasImages ? 'edit' : 'idle')}
      >
        <IconKeyboard size={22} />
      </IconButton>
    ),
  }
  return {
    slot: isAvailable ? slot : undefined,
    idleRef,
    isHolding: hold.isHolding,
    errorToast: hold.errorToast,
    banner: hold.quotaBanner && <Banner tone="warning">{t('chat.voice.quota_exceeded')}</Banner>,
    layers: (
      <>
        {mode !== 'voice' && <VoiceOverlay {...shown} mode={holdAction} anchorRef={shellRef} />}
        {hold.micPurposeVisible && <MicPurposeNotice />}
      </>
    ),
  }
}

/** The words follow what stood there before them, and what was typed since follows the words. */
function insertSpoken(draft: string, words: string, draftBefore: string): string {
  // That may have been sent by now.
  const before = draft.startsWith(draftBefore) ? draftBefore : ''
  const since = draft.slice(before.length)
  return [before.trim(), words, since.trimStart()].filter(Boolean).join(' ')
}

type VoiceInput = HoldToTalkState &
  Pick<HoldToTalk, 'beginHold' | 'bindInputLongPress'> & { isHolding: boolean }

/** Dictation while the user holds a finger on the composer. */
function useHoldToTalk(options: HoldToTalkOptions): VoiceInput {
  const { t } = useI18n()
  const latest = useLatest({ ...options, t })
  const [hold] = useState(() => createHoldToTalk(() => latest.current))
  useEffect(() => hold.cancel, [hold])

  const state = useStore(hold.store, (state) => state)
  const { beginHold, bindInputLongPress } = hold
  // The field is open again while the last words are understood.
  const isHolding = !['idle', 'finishing'].includes(state.holdState)
  return { ...state, isHolding, beginHold, bindInputLongPress }
}
