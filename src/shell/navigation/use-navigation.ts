import { useCallback, useEffect, useMemo, useState } from 'react'
import { ASK_BUTLER_EVENT, REQUEST_OPEN_MINIPROG_EVENT } from '@/api/miniprog/app-links'
import type { ChatRequest } from '@/chat/state/local-chat-screen-props'
import { useClient } from '@/client/ClientProvider'
import { readLeftOpen } from '@/computer/screen/left-open'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import type { ShortcutTarget } from '@/platform/host'
import { type Go, type Navigation, navigate, START } from './navigation'
import { OPEN_CLOUD_HOME_EVENT } from './open-cloud-home'

/** Where the user is, and the ways to move. */
export function useNavigation() {
  const client = useClient()
  const [at, setAt] = useState<Navigation>(() => ({
    ...START,
    ...(readLeftOpen()?.isOpen && { chatSource: 'computer' }),
  }))

  const go = useCallback<Go>((step) => setAt((before) => navigate(before, step)), [])

  const actions = useMemo(() => {
    /** Shows the chats, and asks them for something. */
    const askChats = (request: ChatRequest) =>
      setAt((before) =>
        navigate(before, {
          chatRequests: [...before.chatRequests, request],
          chatSource: 'local',
          module: 'chat',
        }),
      )
    return {
      openCloudHome: (homeSessionId: string, orbelId?: string) =>
        askChats({ kind: 'open-home', homeSessionId, orbelId }),
      askButler: (question: string) => askChats({ kind: 'ask-butler', question }),
      seedComposer: (sessionId: string, text: string) =>
        askChats({ kind: 'draft', sessionId, text }),
      forgetRequest: (taken: ChatRequest) =>
        setAt((before) => ({
          ...before,
          chatRequests: before.chatRequests.filter((request) => request !== taken),
        })),

      openConversation(sessionId: string, step: Partial<Navigation> = {}) {
        go({
          selectedSessionId: sessionId,
          chatSource: 'local',
          showSessions: false,
          inConversation: true,
          module: 'chat',
          ...step,
        })
      },
    }
  }, [go])
  useNavigationRequests(go, actions)

  const switchModule = useCallback(
    (module: MobileModuleId) => {
      console.warn('[MobileShell] switch module', { from: at.module, to: module })
      if (at.module === 'chat' && module !== 'chat') client.releaseMemoryPressure('module-switch')
      go({ module })
    },
    [client, go, at.module],
  )

  const openMiniprogTarget = (target: ShortcutTarget) => {
    go({ openMiniprog: target.kind === 'open' ? target.pkg : null, returnTo: null })
    switchModule('miniprog')
  }

  return { at, go, switchModule, openMiniprogTarget, ...actions }
}

interface NavigationActions {
  openCloudHome: (homeSessionId: string, orbelId?: string) => void
  askButler: (question: string) => void
}

/** Goes where a screen or a tapped reminder asks to, without knowing the shell. */
function useNavigationRequests(go: Go, { openCloudHome, askButler }: NavigationActions) {
  const client = useClient()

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
