import { createContext, type ReactNode, useCallback, useContext, useSyncExternalStore } from 'react'
import type { MobileClient } from './mobile-client'

const ClientContext = createContext<MobileClient | null>(null)

export function ClientProvider({
  client,
  children,
}: {
  client: MobileClient
  children: ReactNode
}) {
  return <ClientContext value={client}>{children}</ClientContext>
}

export function useClient(): MobileClient {
  const client = useContext(ClientContext)
  if (!client) throw new Error('useClient needs a ClientProvider above it')
  return client
}

/** Whether the account has cloud chats and orbels; follows signing in and out. */
export function useCloudSignedIn(): boolean {
  const client = useClient()
  const follow = useCallback(
    (onChange: () => void) => client.onAuthStateChanged(onChange),
    [client],
  )
  return useSyncExternalStore(follow, () => client.canUseCloudChat())
}
