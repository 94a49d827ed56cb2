import { useI18n } from '@/foundation/i18n/I18nProvider'
import { keyboardFocusProps } from '@/foundation/keyboard-focus'
import { useStore } from '@/foundation/store'
import { ChatComposer } from '../composer/ChatComposer'
import type { ChatScreen } from '../screen/chat-screen'
import { shownChat } from '../screen/chat-screen-core'
import { isFreeChat } from '../screen/display-rules'

const { onFocus, onBlur } = keyboardFocusProps<HTMLTextAreaElement>()

/** The composer of the open chat. */
export function ConversationComposer({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, composer, reply, sendMessage } = screen
  const { mode, draft, images } = useStore(composer.store, (state) => state)
  const isRunning = useStore(
    core.store,
    ({ selectedId, streamingBySession }) => (selectedId ?? '') in streamingBySession,
  )
  const isFree = useStore(core.store, (state) => isFreeChat(shownChat(state), state.chatSettings))
  const isCloud = useStore(core.store, (state) => shownChat(state)?.cloudChat === true)

  const placeholder = t('mobile.composer.placeholder')
  const typeAheadHint = t(isCloud ? 'mobile.chat.cloud_type_ahead' : 'chat.free_chat_compose_hint')
  const runningHint = isFree ? typeAheadHint : t('chat.half_duplex_compose_hint')

  return (
    <ChatComposer
      mode={mode}
      draft={draft}
      onDraftChange={(draft) => composer.store.set({ draft })}
      idleHint={isRunning ? runningHint : placeholder}
      editPlaceholder={isRunning && isFree ? typeAheadHint : placeholder}
      inputRef={composer.inputRef}
      onInputFocus={onFocus}
      onInputBlur={onBlur}
      onOpenEdit={composer.openEdit}
      onCollapseEdit={composer.collapse}
      onSend={() => void sendMessage()}
      canSend={draft.trim() !== '' || images.length > 0}
      isRunning={isRunning}
      allowInputWhileRunning={isFree}
      onStop={() => void reply.stopCurrentChat()}
      stopAriaLabel="Stop generation"
      showModelSelector={false}
      onAttachClick={() => {}}
      attachDisabled
    />
  )
}
