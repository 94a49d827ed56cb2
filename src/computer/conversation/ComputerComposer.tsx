import { useCallback, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { useStore } from '@/foundation/state/store'
import { ChatComposer } from '@/talk/composer/ChatComposer'
import type { ComposerMode } from '@/talk/composer/composer-props'
import { isInstantActive } from '@/talk/message/display-rules'
import { useComposerVoice } from '@/talk/voice/use-composer-voice'
import { COMPUTER_TEXTS } from '../computer-texts'
import { AttachmentStrip } from '../files/AttachmentStrip'
import type { ComputerChat } from '../screen/computer-chat'
import { isOffline } from '../screen/computer-core'
import { currentModel } from '../sending/composer-state'
import { isRunning } from '../session/reply-state'
import { ComputerModelPicker } from './ComputerModelPicker'

const { onFocus, onBlur } = keyboardFocusProps<HTMLTextAreaElement>()

/** Whoever comes back to a text goes on at its end. */
function focusAtEnd(input: HTMLTextAreaElement | null): void {
  input?.focus({ preventScroll: true })
  input?.setSelectionRange(input.value.length, input.value.length)
}

/** Where the user writes to the computer. */
export function ComputerComposer({ chat }: { chat: ComputerChat }) {
  const { t } = useI18n()
  const { composer, store } = chat.core
  const shell = useRef<HTMLFieldSetElement>(null)
  const input = useRef<HTMLTextAreaElement>(null)
  const filePicker = useRef<HTMLInputElement>(null)
  const { mode, draft, images, isPickerOpen, returned } = useStore(composer, (state) => state)
  const offline = useStore(store, isOffline)
  const running = useStore(store, ({ view }) => view !== null && isRunning(view))
  const isFree = useStore(store, ({ view }) => view?.session.freeChat === true)
  const isInstant = useStore(store, ({ view }) => isInstantActive(view?.session))
  const setMode = useCallback((mode: ComposerMode) => composer.set({ mode }), [composer])
  // Who comes back finds the draft, not an open field without a keyboard.
  useEffect(() => () => composer.set({ mode: 'idle', isPickerOpen: false }), [composer])
  // The tap that took a message back was outside, and would close the field.
  const returnedBefore = useRef(0)
  useEffect(() => {
    // Fewer where one has arrived after all: that moves no cursor.
    if (returned.length > returnedBefore.current) focusAtEnd(input.current)
    returnedBefore.current = returned.length
  }, [returned])

  const whenOnline = (act: () => void) => () => {
    if (offline) store.set({ isOfflineSheetOpen: true })
    else act()
  }
  const openEdit = () => {
    // Within the tap itself, or a phone leaves its keyboard closed.
    flushSync(() => setMode('edit'))
    focusAtEnd(input.current)
  }
  const collapse = () => {
    input.current?.blur()
    composer.set({ mode: 'idle', isPickerOpen: false })
  }

  const voice = useComposerVoice({
    mode,
    setMode,
    draft,
    hasImages: images.length > 0,
    mayWrite: !offline,
    shellRef: shell,
    inputRef: input,
    changeDraft: (change) => composer.set(({ draft }) => ({ draft: change(draft) })),
    openEdit,
    onSendText: chat.sending.sendSpoken,
  })
  const hint = () => {
    if (offline) return t('mobile.computer.offline_hint')
    if (running) return t(isFree ? 'chat.free_chat_compose_hint' : 'mobile.computer.queue_hint')
    return t('mobile.computer.compose_hint')
  }
  const canSpeak = voice.slot && !offline && !running

  return (
    <ChatComposer
      mode={mode}
      draft={draft}
      onDraftChange={(draft) => composer.set({ draft })}
      idleHint={canSpeak ? t('chat.composer.hint') : hint()}
      editPlaceholder={hint()}
      shellRef={shell}
      idleRef={voice.idleRef}
      inputRef={input}
      readOnly={offline}
      inputReadOnly={voice.isHolding}
      onInputClick={whenOnline(() => {})}
      onInputFocus={onFocus}
      onInputBlur={onBlur}
      onOpenEdit={whenOnline(openEdit)}
      onCollapseEdit={collapse}
      onSend={() => {
        input.current?.blur()
        void chat.sending.sendDraft()
      }}
      canSend={draft.trim() !== '' || images.length > 0}
      isRunning={running}
      allowInputWhileRunning
      onStop={() => void chat.sending.stop()}
      modelLabel={<ModelLabel chat={chat} />}
      modelExpanded={isPickerOpen}
      onModelClick={() => composer.set({ isPickerOpen: true })}
      onAttachClick={() => filePicker.current?.click()}
      attachDisabled={offline}
      attachAriaLabel={COMPUTER_TEXTS.addImage}
      sendAriaLabel={COMPUTER_TEXTS.send}
      stopAriaLabel={COMPUTER_TEXTS.stop}
      instantActive={isInstant}
      instantLabel={t('chat.instant')}
      instantHint={t('mobile.composer.instant_hint')}
      instantDisabled={offline}
      onInstantToggle={() => void chat.setInstant(!isInstant)}
      voice={voice.slot && { ...voice.slot, onOpenVoice: whenOnline(voice.slot.onOpenVoice) }}
      top={voice.banner}
      imagePreview={<AttachmentStrip composer={composer} images={chat.images} />}
      hiddenInputs={
        <input
          ref={filePicker}
          type="file"
          accept="image/*"
          multiple
          hidden
          onChange={({ target }) => {
            chat.images.add([...(target.files ?? [])])
            // The same file can be picked again.
            target.value = ''
          }}
        />
      }
      bottom={
        <>
          {voice.layers}
          {voice.errorToast && (
            <p role="status" className="m-toast m-composer-hint">
              {voice.errorToast}
            </p>
          )}
          {isPickerOpen && <ComputerModelPicker chat={chat} anchorRef={shell} />}
        </>
      }
    />
  )
}

function ModelLabel({ chat: { core } }: { chat: ComputerChat }) {
  const catalog = useStore(core.store, (state) => state.catalog)
  const { modelId, effort } = useStore(core.composer, (state) => state)
  const model = catalog && currentModel(catalog, modelId)
  const name = model?.name || model?.modelId || COMPUTER_TEXTS.model
  return (
    <span className="m-computer-model">
      <span>{name}</span>
      {effort && <span> · {effort}</span>}
    </span>
  )
}
