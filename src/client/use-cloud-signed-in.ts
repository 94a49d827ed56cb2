import { useCallback, useSyncExternalStore } from 'react'
import { useClient } from './ClientProvider'

/** Whether the account has cloud chats and orbels; follows signing in and out. */
export function useCloudSignedIn(): boolean {
  const client = useClient()
  const follow = useCallback(
    (onChange: () => void) => client.onAuthStateChanged(onChange),
    [client],
  )
  return useSyncExternalStore(follow, () => client.canUseCloudChat())
}
