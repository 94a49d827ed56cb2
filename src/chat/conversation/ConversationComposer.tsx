import { useCallback, useEffect, useRef } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { imChannelLabel } from '@/foundation/i18n/im-channel'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { modelLabel } from '@/foundation/models/model-choice'
import { reasoningEffortLabel } from '@/foundation/models/reasoning-effort'
import { useStore } from '@/foundation/state/store'
import { ChatComposer } from '@/talk/composer/ChatComposer'
import type { ComposerMode } from '@/talk/composer/composer-props'
import { isFreeChat, isInstantActive } from '@/talk/message/display-rules'
import { useComposerVoice } from '@/talk/voice/use-composer-voice'
import type { ChatScreen } from '../screen/chat-screen'
import { isEditingMessage, isEditLeaving, openTurn, shownChat } from '../state/chat-screen-state'
import { ComposerBanners } from './ComposerBanners'
import { ComposerLayers } from './ComposerLayers'
import { PickedImages, QuoteBar } from './ComposerPreview'
import { useImagePicking } from './image-picking'
import './conversation-composer.css'
import { alertUser } from '@/foundation/ask'
import type { Translate } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'
import type { ChatScreenCore } from '../state/chat-screen-core'

const { onFocus, onBlur } = keyboardFocusProps<HTMLTextAreaElement>()

/** The foot of the open chat: where the user answers, or why that is not possible here. */
export function ConversationComposer({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { store } = screen.core
  const isEditing = useStore(store, isEditingMessage)
  const isTaskLog = useStore(store, (state) => shownChat(state)?.miniprogTask === true)
  const lane = useStore(store, (state) => shownChat(state)?.channelLane)

  if (isTaskLog) return <ReadOnlyNotice>{t('chat.miniprog_task_readonly')}</ReadOnlyNotice>
  if (lane) {
    const channel = imChannelLabel(lane, t)
    return <ReadOnlyNotice>{t('chat.channel_lane_readonly', { channel })}</ReadOnlyNotice>
  }
  return isEditing ? null : <WritableComposer screen={screen} />
}

const ReadOnlyNotice = ({ children }: { children: string }) => (
  <p className="m-read-only-notice">{children}</p>
)

function WritableComposer({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, composer, reply, sendMessage } = screen
  const { store } = core
  const shell = useRef<HTMLFieldSetElement>(null)
  // Who comes back finds the draft, not an open field without a keyboard.
  useEffect(() => () => composer.store.set({ mode: 'idle', opened: null }), [composer.store])
  const picking = useImagePicking(composer)

  const written = useStore(composer.store, (state) => state)
  const { mode, draft, images, preparing, opened, toast } = written
  const { isRunning, isFree, placeholder, runningHint } = useWritingRules(core)
  const isInstant = useStore(store, (state) => isInstantActive(shownChat(state)))
  // The chat of a first message is shown before it is made.
  const hasChat = useStore(store, (state) => Boolean(state.selectedId && shownChat(state)))
  const isEditFirst = useStore(store, (state) => isEditLeaving(state, state.selectedId ?? ''))

  const setMode = useCallback(
    (mode: ComposerMode) => composer.store.set({ mode }),
    [composer.store],
  )
  const voice = useComposerVoice({
    mode,
    setMode,
    draft,
    hasImages: images.length > 0,
    mayWrite: !isRunning || isFree,
    shellRef: shell,
    inputRef: composer.inputRef,
    changeDraft: (change) => composer.store.set(({ draft }) => ({ draft: change(draft) })),
    openEdit: composer.openEdit,
    onSendText: sendMessage,
  })
  const shownToast = voice.errorToast ?? toast

  return (
    <ChatComposer
      mode={mode}
      draft={draft}
      onDraftChange={(draft) => composer.store.set({ draft })}
      idleHint={runningHint ?? (voice.slot ? t('chat.composer.hint') : placeholder)}
      editPlaceholder={placeholder}
      shellRef={shell}
      idleRef={voice.idleRef}
      inputRef={composer.inputRef}
      inputReadOnly={voice.isHolding}
      onInputFocus={onFocus}
      onInputBlur={onBlur}
      onOpenEdit={composer.openEdit}
      onCollapseEdit={composer.collapse}
      onSend={() => {
        // The photos belong to this message.
        if (preparing === 0) void sendMessage()
      }}
      canSend={preparing === 0 && (draft.trim() !== '' || images.length > 0)}
      isRunning={isRunning}
      allowInputWhileRunning={isFree}
      allowSendWhileRunning={isFree && hasChat && !isEditFirst}
      onStop={() => void reply.stopCurrentChat()}
      modelLabel={<ModelLabel modelId={written.modelId} effort={written.effort} />}
      modelExpanded={opened === 'models'}
      showModelSelector={composer.canChooseModel}
      onModelClick={() => composer.store.set({ opened: 'models' })}
      onAttachClick={picking.offerSources}
      attachAriaLabel={t('chat.attach.photo')}
      sendAriaLabel={t('chat.send')}
      stopAriaLabel={t('chat.stop')}
      instantActive={isInstant}
      instantLabel={t('chat.instant')}
      instantHint={t('mobile.composer.instant_hint')}
      onInstantToggle={hasChat ? () => void setInstant(core, !isInstant, t) : undefined}
      voice={voice.slot}
      top={
        <>
          <ComposerBanners screen={screen} />
          {voice.banner}
        </>
      }
      imagePreview={
        <>
          <QuoteBar core={core} />
          <PickedImages composer={composer} />
        </>
      }
      hiddenInputs={picking.inputs}
      bottom={
        <>
          {voice.layers}
          {shownToast && (
            <p role="status" className="m-toast m-composer-hint">
              {shownToast}
            </p>
          )}
          <ComposerLayers composer={composer} shellRef={shell} pickFrom={picking.pickFrom} />
        </>
      }
    />
  )
}

function ModelLabel({ modelId, effort }: { modelId: string; effort?: string }) {
  const { locale } = useI18n()
  const name = modelLabel(modelId)
  return effort ? `${name} · ${reasoningEffortLabel(effort, locale.resolved)}` : name
}

interface WritingRules {
  /** A reply is being written. */
  isRunning: boolean
  /** The user may write on meanwhile. */
  isFree: boolean
  /** In the empty field. */
  placeholder: string
  /** In place of the closed field while a reply is being written. */
  runningHint: string | null
}

/** What the open chat lets the user write now. */
function useWritingRules({ client, store }: ChatScreenCore): WritingRules {
  const { t } = useI18n()
  const isRunning = useStore(store, (state) => openTurn(state) !== undefined)
  const settings = useStore(client.chatSettings, (chosen) => chosen)
  const isFree = useStore(store, (state) => isFreeChat(shownChat(state), settings))
  const isCloud = useStore(store, (state) => shownChat(state)?.cloudChat === true)

  const typeAheadHint = t(isCloud ? 'mobile.chat.cloud_type_ahead' : 'chat.free_chat_compose_hint')
  const runningHint = isFree ? typeAheadHint : t('chat.half_duplex_compose_hint')
  return {
    isRunning,
    isFree,
    placeholder: isRunning && isFree ? typeAheadHint : t('mobile.composer.placeholder'),
    runningHint: isRunning ? runningHint : null,
  }
}

/** Switches the open chat to quick replies, without thinking and tools on show, or back. */
async function setInstant(
  { client, store }: ChatScreenCore,
  on: boolean,
  t: Translate,
): Promise<void> {
  const chat = shownChat(store.get())
  if (!chat) return
  try {
    await client.setSessionChatPrefs(chat.id, {
      showProcess: !on,
      ...(chat.orbelId && { responseMode: on ? 'high-responsiveness' : 'default' }),
    })
  } catch (error) {
    await alertUser(failureText(t, error))
  }
}
