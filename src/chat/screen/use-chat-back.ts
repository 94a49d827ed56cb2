import { useBackHandler } from '@/foundation/layout/back-handlers'
import { useStore } from '@/foundation/state/store'
import type { MessageEditing } from '../sending/use-message-edit'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { isEditingMessage } from '../state/chat-screen-state'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'
import type { SidePanel } from './use-side-panel'

/**
 * Back closes the side panel, ends the edit of a message, leaves the conversation: one at a time.
 * What covers the whole screen sees to Back itself.
 */
export function useChatBack(
  { store, setInChat }: ChatScreenCore,
  { beside }: LocalChatScreenProps,
  { panel, editing }: { panel: SidePanel; editing: MessageEditing },
): void {
  const isEditing = useStore(store, isEditingMessage)
  const inChat = useStore(store, (state) => state.inChat)
  const closings = [
    panel.isOpen && !beside && panel.close,
    isEditing && editing.cancelEdit,
    inChat && !beside && (() => setInChat(false)),
  ].filter((closing) => closing !== false)
  useBackHandler(closings[0], closings.length)
}
