import { useCallback, useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import type { AskUserAnswer, AskUserRequest } from '@/foundation/records/chat-records'

const TURN_ENDS = ['done', 'stopped', 'error']

/** The questions that agents wait for, over all chats. `onNew` hears of each that arrives. */
export function useAskUserRequests(onNew: () => void) {
  const client = useClient()
  const [pending, setPending] = useState<AskUserRequest[]>([])
  const latestPending = useLatest(pending)

  const forget = useCallback(
    (id: string) => setPending((requests) => requests.filter((request) => request.id !== id)),
    [],
  )

  useEffect(() => {
    const readPending = async () => (await client.getAskUserSummary()).pendingRequests
    const stopRequests = client.onAskUserRequest((request) => {
      // Each sync of its chat tells of a cloud question again, wherever the user has gone since.
      if (latestPending.current.some(({ id }) => id === request.id)) return
      setPending((requests) =>
        requests.some(({ id }) => id === request.id) ? requests : [...requests, request],
      )
      onNew()
    })
    const stopCleared = client.onAskUserCleared(forget)
    // A question of a stopped local turn is answered inside the store, which tells nobody.
    const stopTurns = client.onChatStream(({ type, sessionId }) => {
      if (!TURN_ENDS.includes(type)) return
      void readPending().then((left) => {
        const ids = new Set(left.map(({ id }) => id))
        setPending((requests) =>
          requests.filter((request) => request.sessionId !== sessionId || ids.has(request.id)),
        )
      })
    })
    void readPending().then((requests) => {
      if (requests.length > 0) setPending(requests)
    })
    return () => {
      stopRequests()
      stopCleared()
      stopTurns()
    }
  }, [client, forget, latestPending, onNew])

  const respond = useCallback(
    async (requestId: string, answers: AskUserAnswer[], cancelled = false) => {
      try {
        await client.respondToAskUser({ requestId, answers, cancelled })
        forget(requestId)
      } catch (error) {
        console.error('Failed to respond to ask.user', error)
      }
    },
    [client, forget],
  )

  return { pending, respond, forgetAll: () => setPending([]) }
}
