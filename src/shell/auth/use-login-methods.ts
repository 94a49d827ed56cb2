import { useEffect, useState } from 'react'
import { DEFAULT_LOGIN_METHODS, type LoginMethods } from '@/api/account/login-methods'
import { useClient } from '@/client/ClientProvider'

const PATIENCE_MS = 1000

/**
 * How the server lets people in. A form must not change under the user's fingers, so there is
 * nothing to show until the answer comes, but no slow network holds it up for long.
 */
export function useLoginMethods(openForm: string): LoginMethods | undefined {
  const client = useClient()
  const [methods, setMethods] = useState<LoginMethods>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: each form asks again
  useEffect(() => {
    let active = true
    const patience = setTimeout(
      () => active && setMethods((known) => known ?? DEFAULT_LOGIN_METHODS),
      PATIENCE_MS,
    )
    const load = () =>
      void client
        .getRegisterOptions()
        .catch(() => DEFAULT_LOGIN_METHODS)
        .then((answer) => {
          clearTimeout(patience)
          if (active) setMethods(answer)
        })
    load()
    // Without the server, only the usual ways in are known.
    window.addEventListener('online', load)
    return () => {
      active = false
      clearTimeout(patience)
      window.removeEventListener('online', load)
    }
  }, [client, openForm])

  return methods
}
