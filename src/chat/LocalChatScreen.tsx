import { useCallback, useEffect } from 'react'
import { allowsChatModelSelection } from '@/api/orbels/cloud-orbel-records'
import { useAccount, useClient } from '@/client/ClientProvider'
import type { KnownOrbels } from '@/client/orbels/orbel-roster'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { networkStatus } from '@/foundation/network/network-status'
import { useStore } from '@/foundation/state/store'
import { useComposer } from '@/talk/composer/use-composer'
import { useKeptDraft } from '@/talk/composer/use-kept-draft'
import type { ModelChat } from '@/talk/composer/use-model-choice'
import { trimDisplayUrlCache } from '@/talk/images/display-url-cache'
import { useSecretPasteGuard } from '@/talk/paste-guard/use-secret-paste-guard'
import { ConversationView } from './conversation/ConversationView'
import { ChatStack } from './home/ChatStack'
import { useChatHome } from './home/use-chat-home'
import { flushChatOpenMetric } from './open-timing/chat-open-metrics'
import { useOpenTiming } from './open-timing/use-open-timing'
import { type SidePanel, usePanelSwipe, useSidePanel } from './panel/use-side-panel'
import type { ChatScreen } from './screen/chat-screen'
import { useButlerAsk, useCloudHomeOpen, useComposerSeed } from './screen/use-chat-requests'
import { useGoneChat } from './screen/use-gone-chat'
import { useOlderPages, useOpenChat } from './screen/use-open-chat'
import { useOpenChatReports, useReadMarks } from './screen/use-open-chat-reports'
import { useFailedSends } from './sending/use-failed-sends'
import { type MessageEditing, useMessageEditing } from './sending/use-message-edit'
import { useSendGate } from './sending/use-send-gate'
import { useSendMessage } from './sending/use-send-message'
import { useUnsentWords } from './sending/use-unsent-words'
import { knownOrbel, orbelIdOfChat } from './state/chat-orbel'
import { type ChatScreenCore, useChatScreenCore } from './state/chat-screen-core'
import { isEditingMessage, shownChat } from './state/chat-screen-state'
import type { LocalChatScreenProps } from './state/local-chat-screen-props'
import { useChatErrors } from './turns/chat-error-notice'
import { followChatStream } from './turns/chat-stream'
import { useChatPolling, useWorkspaceRefresh } from './turns/use-chat-polling'
import { useReplyControl } from './turns/use-reply-control'

/** The chats of the phone: their home, and the open one above it. */
export function LocalChatScreen(props: LocalChatScreenProps) {
  const client = useClient()
  const getClient = useCallback(() => client, [client])
  const { confirmSecretPaste, secretPasteDialog } = useSecretPasteGuard(getClient)
  const screen = useChatScreen(props, confirmSecretPaste)
  return (
    <>
      <ChatStack screen={screen}>
        <ConversationView screen={screen} />
      </ChatStack>
      {secretPasteDialog}
    </>
  )
}

function useChatScreen(
  shell: LocalChatScreenProps,
  confirmSecretPaste: (text: string) => Promise<boolean>,
): ChatScreen {
  const core = useChatScreenCore(shell)
  const errors = useChatErrors(core)
  useEffect(() => followChatStream(core, errors), [core, errors])
  const { retryLoad } = useOpenChat(core)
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
  const keptWords = useKeptDraft(
    composer.store,
    'chat',
    useAccount((account) => account.user),
  )
  useComposerSeed(core, composer)
  useUnsentWords(core, composer, keptWords)
  const gate = useSendGate(core, composer, keptWords, confirmSecretPaste)
  useCloudHomeOpen(core, home)
  useButlerAsk(core, home, composer)

  const editing = useMessageEditing(core, composer, keptWords, gate)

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
    sendMessage: useSendMessage(core, composer, keptWords, gate),
    editing,
    reply: useReplyControl(core, errors),
    failedSends: useFailedSends(core),
    panel,
  }
}

const KEPT_IMAGES = 8

/** Gives back what only an open chat needs, when the user goes from it to the chat home. */
function useLeavingChat({ client, store }: ChatScreenCore): void {
  const inChat = useStore(store, (state) => state.inChat)
  useEffect(() => {
    if (!inChat) return
    return () => {
      flushChatOpenMetric()
      client.releaseMemoryPressure('leave-chat')
      trimDisplayUrlCache(KEPT_IMAGES)
      void networkStatus.refresh()
    }
  }, [client, inChat])
}

/**
 * Back closes the side panel, ends the edit of a message, leaves the conversation: one at a time.
 * What covers the whole screen sees to Back itself.
 */
function useChatBack(
  { store, go }: ChatScreenCore,
  { beside }: LocalChatScreenProps,
  { panel, editing }: { panel: SidePanel; editing: MessageEditing },
): void {
  const isEditing = useStore(store, isEditingMessage)
  const inChat = useStore(store, (state) => state.inChat)
  const closings = [
    panel.isOpen && !beside && panel.close,
    isEditing && editing.leaveEdit,
    inChat && !beside && (() => go({ inChat: false })),
  ].filter((closing) => closing !== false)
  useBackHandler(closings[0], closings.length)
}

/** The open chat as the choice of a model sees it; text that streams in changes nothing of that. */
function useModelChat({ store }: ChatScreenCore, known: KnownOrbels): ModelChat {
  return {
    id: useStore(store, (state) => shownChat(state)?.id),
    cloudChat: useStore(store, (state) => shownChat(state)?.cloudChat),
    modelId: useStore(store, (state) => shownChat(state)?.modelId),
    canChooseModel: useStore(store, (state) => {
      const chat = shownChat(state)
      return allowsChatModelSelection(chat, knownOrbel(known, orbelIdOfChat(chat, known)))
    }),
    readMessages: () => shownChat(store.get())?.messages ?? [],
  }
}
