import { useEffect } from 'react'
import { lateScreen } from '@/foundation/widgets/late-screen'
import { MobileLoginPage } from './auth/MobileLoginPage'
import { useShell } from './use-shell'
import './shell.css'

const SignedInShell = lateScreen(
  () => import('./SignedInShell').then((module) => module.default),
  // As the page itself shows it until the app runs.
  <div className="m-start">
    <img src="/icon.svg" alt="Orbel" />
  </div>,
)

export function MobileShell() {
  const shell = useShell()
  const signedIn = shell.account.auth.user !== null

  // The modules arrive while the user types, so the sign-in page need not wait for them.
  useEffect(() => {
    if (signedIn) return
    const load = () => void SignedInShell.load().catch(() => {})
    document.addEventListener('input', load, { once: true })
    return () => document.removeEventListener('input', load)
  }, [signedIn])

  return signedIn ? <SignedInShell shell={shell} /> : <MobileLoginPage />
}
