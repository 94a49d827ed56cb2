import { useEffect, useRef } from 'react'
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import { usePolling } from '@/foundation/async/use-polling'
import { useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'
import { cloudActivityPollMs } from './cloud-activity'

/**
 * Asks after the open chat of an orbel, which may write by itself. Other cloud chats are only
 * compared with the server's list now and then.
 */
export function useChatPolling(core: ChatScreenCore, orbelId: string | null): void {
  const { client, store } = core
  const periodMs = useStore(store, (state) =>
    cloudActivityPollMs(shownChat(state)?.cloudAgentActivity),
  )
  usePolling(
    async () => {
      const { selectedId } = store.get()
      if (selectedId) await client.pollCloudSession(selectedId)
    },
    orbelId ? periodMs : null,
  )
}

const jobStates = ({ recentJobs = [] }: Partial<CloudAgentActivity>) =>
  recentJobs.map(({ id, status }) => `${id}:${status}`).join()

/** A background job that moved on may have written files. */
export function useWorkspaceRefresh({ client, store }: ChatScreenCore): void {
  const sessionId = useStore(store, (state) => {
    const chat = shownChat(state)
    return chat?.cloudChat ? chat.id : null
  })
  const jobs = useStore(store, (state) => jobStates(shownChat(state)?.cloudAgentActivity ?? {}))
  const seen = useRef({ sessionId, jobs })

  useEffect(() => {
    const before = seen.current
    seen.current = { sessionId, jobs }
    if (sessionId && sessionId === before.sessionId && jobs !== before.jobs) {
      client.refreshCloudWorkspace(sessionId).catch(() => undefined)
    }
  }, [client, jobs, sessionId])
}
