import { useClient } from '@/client/ClientProvider'
import { useStore } from '@/foundation/state/store'

/** What the agent of a chat waits for; undefined while it waits for nothing. */
export const usePendingQuestion = (sessionId: string | null) =>
  useStore(useClient().pendingQuestions, ({ requests }) =>
    requests.find((request) => request.sessionId === sessionId),
  )
