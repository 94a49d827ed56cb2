import { useEffect } from 'react'
import { ASK_BUTLER_EVENT, REQUEST_OPEN_MINIPROG_EVENT } from '@/api/miniprog/app-links'
import { useClient } from '@/client/ClientProvider'
import type { Go } from './navigation'

/** Sent on the document by the reminders' list. */
export const OPEN_CLOUD_HOME_EVENT = 'orbel:mobile-open-cloud-home'

interface NavigationActions {
  openCloudHome: (homeSessionId: string, orbelId?: string) => void
  askButler: (question: string) => void
}

/** Goes where a screen or a tapped reminder asks to, without knowing the shell. */
export function useNavigationRequests(go: Go, { openCloudHome, askButler }: NavigationActions) {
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
