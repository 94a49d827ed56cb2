import { useCallback, useEffect, useMemo, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import { ASK_BUTLER_EVENT, REQUEST_OPEN_MINIPROG_EVENT } from '@/miniprog/links/app-links'
import type { ShortcutTarget } from '@/platform/app/shortcuts'
import { type Navigation, navigate, START } from './navigation'

/** Sent on the document by the reminders' list. */
const OPEN_CLOUD_HOME_EVENT = 'orbel:mobile-open-cloud-home'

let lastRequestId = 0

export type Go = (step: Partial<Navigation>) => void

/** Where the user is, the ways to move, and what moves them from outside the shell. */
export function useNavigation() {
  const client = useClient()
  const [at, setAt] = useState(START)

  const go = useCallback<Go>((step) => setAt((before) => navigate(before, step)), [])

  const actions = useMemo(() => {
    const openCloudHome = (homeSessionId: string, orbelId?: string) => {
      const cloudHomeOpen = { id: ++lastRequestId, homeSessionId, orbelId }
      go({ cloudHomeOpen, chatSource: 'local', module: 'chat' })
    }
    const askButler = (question: string) => {
      const butlerAsk = { id: ++lastRequestId, question }
      go({ butlerAsk, chatSource: 'local', module: 'chat' })
    }
    return {
      openCloudHome,
      askButler,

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

  useEffect(() => {
    const stop = new AbortController()
    const on = (event: string, react: (detail: Record<string, string | undefined>) => void) =>
      document.addEventListener(event, (sent) => react((sent as CustomEvent).detail ?? {}), stop)

    on(OPEN_CLOUD_HOME_EVENT, ({ homeSessionId, orbelId }) => {
      if (homeSessionId) actions.openCloudHome(homeSessionId, orbelId)
    })
    on(ASK_BUTLER_EVENT, ({ question = '' }) => actions.askButler(question))
    on(REQUEST_OPEN_MINIPROG_EVENT, ({ pkg }) => {
      if (pkg) go({ openMiniprog: pkg, module: 'miniprog', returnTo: 'chat' })
    })
    const stopReminders = client.onReminderOpen(({ homeSessionId }) =>
      actions.openCloudHome(homeSessionId),
    )
    return () => {
      stop.abort()
      stopReminders()
    }
  }, [client, actions, go])

  return { at, go, switchModule, openMiniprogTarget, ...actions }
}
