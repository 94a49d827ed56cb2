import { useBackHandler } from '@/foundation/back-handlers'
import { useStore } from '@/foundation/store'
import type { ChatScreenCore } from './chat-screen-core'
import type { LocalChatScreenProps } from './LocalChatScreen'
import type { MessageEditing } from './use-message-edit'
import type { SidePanel } from './use-side-panel'

/** Back closes what lies on top of the conversation, one thing at a time, then the conversation. */
export function useChatBack(
  { store, setInChat }: ChatScreenCore,
  { split, showSessions, setShowSessions }: LocalChatScreenProps,
  { panel, editing }: { panel: SidePanel; editing: MessageEditing },
): void {
  const isEditing = useStore(store, (state) => state.edit !== null)
  const inChat = useStore(store, (state) => state.inChat)
  const closings = [
    panel.isOpen && !split && panel.close,
    isEditing && editing.cancelEdit,
    showSessions && (() => setShowSessions(false)),
    inChat && !split && (() => setInChat(false)),
  ]
  const close = closings.find((closing) => closing !== false)
  useBackHandler(
    close
      ? () => {
          close()
          return true
        }
      : null,
  )
}
