import { createContext, type ReactNode, useContext } from 'react'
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
