import { useCallback, useMemo, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import type { ShortcutTarget } from '@/platform/app/shortcuts'
import { type Go, type Navigation, navigate, START } from './navigation'
import { useNavigationRequests } from './use-navigation-requests'

let lastRequestId = 0

/** Where the user is, and the ways to move. */
export function useNavigation() {
  const client = useClient()
  const [at, setAt] = useState(START)

  const go = useCallback<Go>((step) => setAt((before) => navigate(before, step)), [])

  const actions = useMemo(
    () => ({
      openCloudHome(homeSessionId: string, orbelId?: string) {
        const cloudHomeOpen = { id: ++lastRequestId, homeSessionId, orbelId }
        go({ cloudHomeOpen, chatSource: 'local', module: 'chat' })
      },

      askButler(question: string) {
        const butlerAsk = { id: ++lastRequestId, question }
        go({ butlerAsk, chatSource: 'local', module: 'chat' })
      },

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
    }),
    [go],
  )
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
