import { useCallback, useMemo, useState } from 'react'
import type { ChatRequest } from '@/chat/state/local-chat-screen-props'
import { useClient } from '@/client/ClientProvider'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import type { ShortcutTarget } from '@/platform/app/shortcuts'
import { type Go, type Navigation, navigate, START } from './navigation'
import { useNavigationRequests } from './use-navigation-requests'

/** Where the user is, and the ways to move. */
export function useNavigation() {
  const client = useClient()
  const [at, setAt] = useState(START)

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
