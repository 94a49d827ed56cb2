import { useEffect, useState } from 'react'
import type { AuthState } from '@/client/account/auth-records'
import { useClient } from '@/client/ClientProvider'

const hasLostItsToken = (auth: AuthState) => auth.user !== null && !auth.accessToken

/** The signed-in account, and whether the server has stopped accepting the sign-in. */
export function useAccountWatch() {
  const client = useClient()
  const [auth, setAuth] = useState(() => client.getAuthStateSync())
  const [expired, setExpired] = useState(() => hasLostItsToken(auth))

  useEffect(() => {
    const stopAuth = client.onAuthStateChanged((state) => {
      setAuth(state)
      if (hasLostItsToken(state)) setExpired(true)
    })
    const stopFailures = client.onAuthFailure(() => {
      // A request that was under way at the sign-out is nobody's any more.
      if (client.getAuthStateSync().user) setExpired(true)
    })
    setAuth(client.getAuthStateSync())
    void client.refreshUserData()
    return () => {
      stopAuth()
      stopFailures()
    }
  }, [client])

  return { auth, expired, setExpired }
}
