import { useEffect } from 'react'
import { useStore } from '@/foundation/state/store'
import { useComposer } from '@/talk/composer/use-composer'
import { useButlerAsk } from '../home/use-butler-ask'
import { useChatHome } from '../home/use-chat-home'
import { useCloudHomeOpen } from '../home/use-cloud-home-open'
import { useComposerSeed } from '../sending/use-composer-seed'
import { useFailedSends } from '../sending/use-failed-sends'
import { useKeptDraft } from '../sending/use-kept-draft'
import { useMessageEditing } from '../sending/use-message-edit'
import { useModelChat } from '../sending/use-model-chat'
import { useSendGate } from '../sending/use-send-gate'
import { useSendMessage } from '../sending/use-send-message'
import { useUnsentWords } from '../sending/use-unsent-words'
import { useChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'
import { useChatErrors } from '../turns/chat-error-notice'
import { followChatStream } from '../turns/chat-stream'
import { useRunningTurns } from '../turns/running-turns'
import { useChatPolling, useWorkspaceRefresh } from '../turns/use-chat-polling'
import { useReplyControl } from '../turns/use-reply-control'
import type { ChatScreen } from './chat-screen'
import { useChatBack } from './use-chat-back'
import { useGoneChat } from './use-gone-chat'
import { useLeavingChat } from './use-leaving-chat'
import { useOlderPages } from './use-older-pages'
import { useOpenChat } from './use-open-chat'
import { useOpenChatReports } from './use-open-chat-reports'
import { useOpenTiming } from './use-open-timing'
import { usePanelSwipe } from './use-panel-swipe'
import { useReadMarks } from './use-read-marks'
import { useSidePanel } from './use-side-panel'

export function useChatScreen(
  shell: LocalChatScreenProps,
  confirmSecretPaste: (text: string) => Promise<boolean>,
): ChatScreen {
  const core = useChatScreenCore(shell)
  const errors = useChatErrors(core)
  useEffect(() => followChatStream(core, errors), [core, errors])
  const { retryLoad } = useOpenChat(core)
  useRunningTurns(core)
  useReadMarks(core)
  useGoneChat(core)
  useLeavingChat(core)
  useWorkspaceRefresh(core)

  const home = useChatHome(core)
  const orbels = home.roster
  const orbelId = useOpenChatReports(core, orbels)
  useOpenTiming(core, orbels)
  useChatPolling(core, orbelId)

  const panel = useSidePanel(core, shell)

  const composer = useComposer(core.client, useModelChat(core, orbels))
  useKeptDraft(composer.store, shell.user)
  useComposerSeed(shell, composer)
  useUnsentWords(core, composer)
  const gate = useSendGate(core, composer, confirmSecretPaste)
  useCloudHomeOpen(core, shell, home)
  useButlerAsk(core, shell, home, composer)

  const editing = useMessageEditing(core, composer, gate)

  const inChat = useStore(core.store, (state) => state.inChat)
  usePanelSwipe(panel, inChat && !shell.beside)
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
