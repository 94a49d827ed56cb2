import { useMemo, useState } from 'react'
import type { SessionSummary } from '@/client/chats/session-records'
import { useLoad } from '@/foundation/async/use-load'
import { useRetryOnline } from '@/foundation/network/network-return'
import { taskList } from '../session-list/task-list'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { CloudRoster } from './use-cloud-roster'

export interface Tasks {
  /** Absent until it is known which there are. */
  tasks?: SessionSummary[]
  /** For a list that could not be loaded, and has nothing to show. */
  retryTasks?: () => void
  /** Whether they are the archived ones. */
  archived: boolean
  showArchived: (archived: boolean) => void
}

/** The user's chats, apart from those in which orbels are at home. */
export function useTasks(
  { client }: ChatScreenCore,
  chats: SessionSummary[] | undefined,
  { orbels, butler, loaded }: CloudRoster,
): Tasks {
  const [archived, showArchived] = useState(false)
  const canUseCloud = client.canUseCloudChat()
  const areOrbelsDue = canUseCloud && !loaded

  const tasks = useMemo(() => {
    const homes = new Set([butler, ...orbels].map((orbel) => orbel?.homeSessionId))
    return (
      chats &&
      taskList(chats, {
        archived,
        // Before the orbels are known, the chats of all count as homes, or they would show shortly.
        isHomeChat: ({ serverSessionId, orbelId }) =>
          areOrbelsDue ? Boolean(orbelId) : Boolean(serverSessionId) && homes.has(serverSessionId),
      })
    )
  }, [archived, areOrbelsDue, butler, chats, orbels])

  // A device without chats may only have to hear of them.
  const listing = useLoad(chats?.length === 0 && canUseCloud ? 'chats' : null, () =>
    client.listCloudSessions(),
  )
  const isFailed = listing.status === 'failed' && !listing.loading
  useRetryOnline(isFailed, listing.reload)
  return {
    tasks: listing.loading || isFailed ? undefined : tasks,
    ...(isFailed && { retryTasks: () => void listing.reload() }),
    archived,
    showArchived,
  }
}
