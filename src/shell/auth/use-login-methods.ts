import { useEffect, useState } from 'react'
import { DEFAULT_LOGIN_METHODS, type LoginMethods } from '@/api/account/login-methods'
import { useClient } from '@/client/ClientProvider'

const PATIENCE_MS = 1000

/**
 * How the server lets people in. A form must not change under the user's fingers, so there is
 * nothing to show until the answer comes, but no slow network holds it up for long.
 */
export function useLoginMethods(): LoginMethods | undefined {
  const client = useClient()
  const [methods, setMethods] = useState<LoginMethods>()

  useEffect(() => {
    let active = true
    const adopt = (answer: LoginMethods) => active && setMethods(answer)
    const patience = setTimeout(() => adopt(DEFAULT_LOGIN_METHODS), PATIENCE_MS)
    client
      .getRegisterOptions()
      .catch(() => DEFAULT_LOGIN_METHODS)
      .then((answer) => {
        clearTimeout(patience)
        adopt(answer)
      })
    return () => {
      active = false
      clearTimeout(patience)
    }
  }, [client])

  return methods
}
