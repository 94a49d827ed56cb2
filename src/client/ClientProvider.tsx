import { createContext, type ReactNode, useContext, useMemo, useSyncExternalStore } from 'react'
import { currentDeviceId } from '@/api/account/device-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import type { AuthState } from './account/auth-records'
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

/** A part of the signed-in account's record, as long as that part is the same value. */
export function useAccount<Part>(select: (account: AuthState) => Part): Part {
  const client = useClient()
  return useSyncExternalStore(client.onAuthStateChanged, () => select(client.getAuthStateSync()))
}

/** Whether the account has cloud chats and orbels; follows signing in and out. */
export function useCloudSignedIn(): boolean {
  const client = useClient()
  return useSyncExternalStore(client.onAuthStateChanged, client.canUseCloudChat)
}

/** For calls that any signed-in account may make, also one without cloud chats. */
export function useAccountAuth(): CloudAuth | null {
  const client = useClient()
  const accessToken = useAccount((account) => account.accessToken)
  const webUrl = useAccount((account) => account.webUrl) || client.getServerUrl()
  return useMemo(
    () => (accessToken ? { webUrl, accessToken, deviceId: currentDeviceId() } : null),
    [accessToken, webUrl],
  )
}
