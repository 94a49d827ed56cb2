import { lazy, Suspense, useEffect } from 'react'
import { MobileLoginPage } from './auth/MobileLoginPage'
import { useShell } from './use-shell'
import './shell.css'

const loadModules = () => import('./SignedInShell')
const SignedInShell = lazy(loadModules)

export function MobileShell() {
  const shell = useShell()
  const signedIn = shell.account.auth.user !== null

  // The modules arrive while the user types, so the sign-in page need not wait for them.
  useEffect(() => {
    if (signedIn) return
    const load = () => void loadModules()
    document.addEventListener('input', load, { once: true })
    return () => document.removeEventListener('input', load)
  }, [signedIn])

  if (!signedIn) return <MobileLoginPage />
  return (
    <Suspense>
      <SignedInShell shell={shell} />
    </Suspense>
  )
}
