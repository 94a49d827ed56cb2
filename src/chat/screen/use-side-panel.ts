import { useEffect } from 'react'
import { useStore } from '@/foundation/state/store'
import { IS_ANDROID } from '@/platform/platform-name'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'

export interface SidePanel {
  isOpen: boolean
  open: () => void
  close: () => void
}

/** The details of a chat: docked beside it where there is room, else above it. */
export function useSidePanel(core: ChatScreenCore, shell: LocalChatScreenProps): SidePanel {
  const { beside, showChatPanel, setShowChatPanel } = shell
  const hasChat = useStore(core.store, ({ selectedId, inChat }) =>
    Boolean(selectedId && (inChat || !IS_ANDROID)),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the chat goes
  useEffect(() => {
    if (!hasChat && showChatPanel) setShowChatPanel(false)
  }, [hasChat, showChatPanel])

  return {
    isOpen: beside ? beside.side === 'right' : showChatPanel,
    open: () => (beside ? beside.setSide('right') : setShowChatPanel(true)),
    close: () => (beside ? beside.setSide('none') : setShowChatPanel(false)),
  }
}
