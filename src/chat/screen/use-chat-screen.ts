import { useEffect } from 'react'
import { useStore } from '@/foundation/store'
import { useComposer } from '../composer/use-composer'
import { useChatErrors } from './chat-error-notice'
import type { ChatScreen } from './chat-screen'
import { useChatScreenCore } from './chat-screen-core'
import { useChatSettings } from './chat-settings'
import { followChatStream } from './chat-stream'
import type { LocalChatScreenProps } from './LocalChatScreen'
import { useChatBack } from './use-chat-back'
import { useWorkspaceRefresh } from './use-chat-polling'
import { useFailedSends } from './use-failed-sends'
import { useMessageEditing } from './use-message-edit'
import { useOlderPages } from './use-older-pages'
import { useOpenChat } from './use-open-chat'
import { usePanelSwipe } from './use-panel-swipe'
import { useReplyControl } from './use-reply-control'
import { useSendGate } from './use-send-gate'
import { useSendMessage } from './use-send-message'
import { useSidePanel } from './use-side-panel'

export function useChatScreen(shell: LocalChatScreenProps): ChatScreen {
  const core = useChatScreenCore(shell)
  const errors = useChatErrors(core)
  useEffect(() => followChatStream(core, errors), [core, errors])
  const { retryLoad } = useOpenChat(core)
  useWorkspaceRefresh(core)

  const panel = useSidePanel(core, shell)
  useChatSettings(core, panel.isOpen)

  const composer = useComposer()
  const gate = useSendGate(core, composer, async () => true)

  const editing = useMessageEditing(core, composer, gate)

  const inChat = useStore(core.store, (state) => state.inChat)
  usePanelSwipe(panel, inChat && !shell.split)
  useChatBack(core, shell, { panel, editing })

  return {
    core,
    shell,
    composer,
    errors,
    retryLoad,
    loadOlderPage: useOlderPages(core),
    sendMessage: useSendMessage(core, composer, gate),
    editing,
    reply: useReplyControl(core, errors),
    failedSends: useFailedSends(core),
    panel,
  }
}
