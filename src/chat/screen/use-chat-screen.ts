import { useEffect } from 'react'
import { useStore } from '@/foundation/store'
import { useComposer } from '../composer/use-composer'
import { useButlerAsk } from '../home/use-butler-ask'
import { useChatHome } from '../home/use-chat-home'
import { useCloudHomeOpen } from '../home/use-cloud-home-open'
import { useChatErrors } from './chat-error-notice'
import { useOpenChatReports } from './chat-orbel'
import type { ChatScreen } from './chat-screen'
import { useChatScreenCore } from './chat-screen-core'
import { useChatSettings } from './chat-settings'
import { followChatStream } from './chat-stream'
import type { LocalChatScreenProps } from './LocalChatScreen'
import { useRunningTurns } from './running-turns'
import { useChatBack } from './use-chat-back'
import { useChatPolling, useWorkspaceRefresh } from './use-chat-polling'
import { useComposerSeed } from './use-composer-seed'
import { useFailedSends } from './use-failed-sends'
import { useLeavingChat } from './use-leaving-chat'
import { useMessageEditing } from './use-message-edit'
import { useModelChat } from './use-model-chat'
import { useOlderPages } from './use-older-pages'
import { useOpenChat } from './use-open-chat'
import { useOpenTiming } from './use-open-timing'
import { usePanelSwipe } from './use-panel-swipe'
import { useReadMarks } from './use-read-marks'
import { useReplyControl } from './use-reply-control'
import { useSendGate } from './use-send-gate'
import { useSendMessage } from './use-send-message'
import { useSidePanel } from './use-side-panel'

export function useChatScreen(
  shell: LocalChatScreenProps,
  confirmSecretPaste: (text: string) => Promise<boolean>,
): ChatScreen {
  const core = useChatScreenCore(shell)
  const errors = useChatErrors(core)
  useEffect(() => followChatStream(core, errors), [core, errors])
  const { retryLoad } = useOpenChat(core)
  useRunningTurns(core, shell.bootstrap)
  useReadMarks(core, shell.bootstrap)
  useLeavingChat(core)
  useWorkspaceRefresh(core)

  const home = useChatHome(core, shell)
  const orbels = home.roster
  const orbelId = useOpenChatReports(core, orbels)
  useOpenTiming(core, orbels)
  useChatPolling(core, orbelId)

  const panel = useSidePanel(core, shell)
  useChatSettings(core, panel.isOpen)

  const composer = useComposer(core.client, useModelChat(core, orbels))
  useComposerSeed(shell, composer)
  const gate = useSendGate(core, composer, confirmSecretPaste)
  useCloudHomeOpen(core, shell, home)
  useButlerAsk(core, shell, home, composer)

  const editing = useMessageEditing(core, composer, gate)

  const inChat = useStore(core.store, (state) => state.inChat)
  usePanelSwipe(panel, inChat && !shell.split)
  useChatBack(core, shell, { panel, editing })

  return {
    core,
    shell,
    composer,
    errors,
    orbels,
    home,
    retryLoad,
    loadOlderPage: useOlderPages(core),
    sendMessage: useSendMessage(core, composer, gate),
    editing,
    reply: useReplyControl(core, errors),
    failedSends: useFailedSends(core),
    panel,
  }
}
