import { useClient } from '@/client/ClientProvider'
import type { SessionDetail } from '@/client/chats/session-records'
import { hasOpenQuestion } from '@/foundation/records/chat-interactions'
import { useStore } from '@/foundation/state/store'

/** What the agent of a chat waits for; undefined while it waits for nothing. */
export const usePendingQuestion = (sessionId: string | null) =>
  useStore(useClient().pendingQuestions, ({ requests }) =>
    requests.find((request) => request.sessionId === sessionId),
  )

/** Whether the user is asked for something, also where the agent would go on without an answer. */
export function useAwaitsUser({ id, messages }: SessionDetail): boolean {
  const isHeldUp = usePendingQuestion(id) !== undefined
  return isHeldUp || hasOpenQuestion(messages)
}
