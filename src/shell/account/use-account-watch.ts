import { useCallback, useEffect, useState } from 'react'
import type { AuthState } from '@/client/account/auth-records'
import { useClient } from '@/client/ClientProvider'
import type { AgentBootstrap } from '@/client/chats/session-records'

const hasLostItsToken = (auth: AuthState) => auth.user !== null && !auth.accessToken

/** The signed-in account with its chats, and whether the server has stopped accepting the sign-in. */
export function useAccountWatch() {
  const client = useClient()
  const [auth, setAuth] = useState(() => client.getAuthStateSync())
  const [expired, setExpired] = useState(() => hasLostItsToken(auth))
  const [bootstrap, setBootstrap] = useState<AgentBootstrap>()

  const reloadBootstrap = useCallback(async () => {
    try {
      setBootstrap(await client.getAgentBootstrap())
    } catch (error) {
      console.warn('[MobileShell] The chats could not be read:', error)
    }
  }, [client])

  useEffect(() => {
    const stopAuth = client.onAuthStateChanged((state) => {
      setAuth(state)
      if (hasLostItsToken(state)) setExpired(true)
    })
    const stopFailures = client.onAuthFailure(() => {
      // A request that was under way at the sign-out is nobody's any more.
      if (client.getAuthStateSync().user) setExpired(true)
    })
    const stopChats = client.onSessionsListChanged(() => void reloadBootstrap())
    setAuth(client.getAuthStateSync())
    void reloadBootstrap()
    void client.refreshUserData()
    return () => {
      stopAuth()
      stopFailures()
      stopChats()
    }
  }, [client, reloadBootstrap])

  return { auth, expired, setExpired, bootstrap, reloadBootstrap }
}
