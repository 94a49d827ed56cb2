import { useEffect, useState } from 'react'
import { ASK_BUTLER_EVENT, REQUEST_OPEN_MINIPROG_EVENT } from '@/api/miniprog/app-links'
import type { ChatRequest } from '@/chat/state/local-chat-screen-props'
import { useClient } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { readLeftOpen } from '@/computer/screen/left-open'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import { createStore, useStore } from '@/foundation/state/store'
import type { MiniprogShortcutTarget } from '@/platform/host'
import { type Go, type Navigation, navigate, START } from './navigation'
import { OPEN_CLOUD_HOME_EVENT } from './open-cloud-home'

/** Where the user is, and the ways to move. */
export function useNavigation() {
  const client = useClient()
  const [navigation] = useState(() => createNavigation(client))
  const at = useStore(navigation.store, (place) => place)
  useNavigationRequests(client, navigation)
  return { at, ...navigation }
}

function createNavigation(client: MobileClient) {
  const store = createStore<Navigation>({
    ...START,
    ...(readLeftOpen()?.isOpen && { chatSource: 'computer' }),
  })
  const go: Go = (step) => store.set((before) => navigate(before, step))

  /** Shows the chats, and asks them for something. */
  const askChats = (request: ChatRequest) =>
    go({
      chatRequests: [...store.get().chatRequests, request],
      chatSource: 'local',
      module: 'chat',
    })

  function switchModule(module: MobileModuleId): void {
    const from = store.get().module
    console.warn('[MobileShell] switch module', { from, to: module })
    if (from === 'chat' && module !== 'chat') client.releaseMemoryPressure('module-switch')
    go({ module })
  }

  return {
    store,
    go,
    switchModule,

    openMiniprogTarget(target: MiniprogShortcutTarget) {
      go({ openMiniprog: target.kind === 'open' ? target.pkg : null, returnTo: null })
      switchModule('miniprog')
    },

    openConversation(sessionId: string, step: Partial<Navigation> = {}) {
      go({
        selectedId: sessionId,
        chatSource: 'local',
        showSessions: false,
        inChat: true,
        module: 'chat',
        ...step,
      })
    },

    openCloudHome: (homeSessionId: string, orbelId?: string) =>
      askChats({ kind: 'open-home', homeSessionId, orbelId }),
    askButler: (question: string) => askChats({ kind: 'ask-butler', question }),
    seedComposer: (sessionId: string, text: string) => askChats({ kind: 'draft', sessionId, text }),
  }
}

/** Goes where a screen or a tapped reminder asks to, without knowing the shell. */
function useNavigationRequests(
  client: MobileClient,
  { go, openCloudHome, askButler }: ReturnType<typeof createNavigation>,
) {
  useEffect(() => {
    const stop = new AbortController()
    const on = (event: string, react: (detail: Record<string, string | undefined>) => void) =>
      document.addEventListener(event, (sent) => react((sent as CustomEvent).detail ?? {}), stop)

    on(OPEN_CLOUD_HOME_EVENT, ({ homeSessionId, orbelId }) => {
      if (homeSessionId) openCloudHome(homeSessionId, orbelId)
    })
    on(ASK_BUTLER_EVENT, ({ question = '' }) => askButler(question))
    on(REQUEST_OPEN_MINIPROG_EVENT, ({ pkg }) => {
      if (pkg) go({ openMiniprog: pkg, module: 'miniprog', returnTo: 'chat' })
    })
    const stopReminders = client.onReminderOpen(({ homeSessionId }) => openCloudHome(homeSessionId))
    return () => {
      stop.abort()
      stopReminders()
    }
  }, [askButler, client, go, openCloudHome])
}
