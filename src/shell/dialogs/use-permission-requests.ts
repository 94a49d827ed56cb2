import { useCallback, useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type {
  PermissionDecision,
  PermissionRequest,
  PermissionScope,
} from '@/engine/permission-store'

/** What the phone's own agents ask to be allowed, the oldest first. */
export function usePermissionRequests() {
  const client = useClient()
  const [pending, setPending] = useState<PermissionRequest[]>([])

  useEffect(() => {
    const readPending = async () => {
      const { pendingRequests } = await client.getPermissionSummary()
      setPending(pendingRequests)
    }
    void readPending()
    const stopAsking = client.onPermissionRequest(() => void readPending())
    // A reply that is stopped takes its requests along.
    const stopFollowing = client.onChatStream(({ type }) => {
      if (type === 'stopped') void readPending()
    })
    return () => {
      stopAsking()
      stopFollowing()
    }
  }, [client])

  const answer = useCallback(
    async (requestId: string, decision: PermissionDecision, scope?: PermissionScope) => {
      try {
        await client.respondToPermission(requestId, decision, scope)
        setPending((requests) => requests.filter(({ id }) => id !== requestId))
      } catch (error) {
        console.error('Failed to respond to permission request', error)
      }
    },
    [client],
  )

  return { current: pending[0], answer }
}
