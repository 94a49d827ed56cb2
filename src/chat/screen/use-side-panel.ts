import { useEffect } from 'react'
import { useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'

export interface SidePanel {
  isOpen: boolean
  open: () => void
  close: () => void
}

/** The details of a chat: docked beside it where there is room, else above it. */
export function useSidePanel(core: ChatScreenCore, shell: LocalChatScreenProps): SidePanel {
  const { split, splitSide, onSplitSideChange, showChatPanel, setShowChatPanel, isAndroid } = shell
  const hasChat = useStore(core.store, ({ selectedId, inChat }) =>
    Boolean(selectedId && (inChat || !isAndroid)),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the chat goes
  useEffect(() => {
    if (!hasChat && showChatPanel) setShowChatPanel(false)
  }, [hasChat, showChatPanel])

  return {
    isOpen: split ? splitSide === 'right' : showChatPanel,
    open: () => (split ? onSplitSideChange('right') : setShowChatPanel(true)),
    close: () => (split ? onSplitSideChange('none') : setShowChatPanel(false)),
  }
}
