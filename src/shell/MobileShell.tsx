import { useEffect } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconWarning } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { MobileLoginPage } from './auth/MobileLoginPage'
import { useLatePart } from './entry/use-late-part'
import { useShell } from './use-shell'
import './shell.css'

const loadModules = () => import('./SignedInShell').then((module) => module.default)

export function MobileShell() {
  const shell = useShell()
  const signedIn = shell.account.auth.user !== null
  const { part: SignedInShell, hasFailed, retry } = useLatePart(signedIn, loadModules)

  // The modules arrive while the user types, so the sign-in page need not wait for them.
  useEffect(() => {
    if (signedIn) return
    const load = () => void loadModules().catch(() => {})
    document.addEventListener('input', load, { once: true })
    return () => document.removeEventListener('input', load)
  }, [signedIn])

  if (!signedIn) return <MobileLoginPage />
  if (SignedInShell) return <SignedInShell shell={shell} />
  return hasFailed ? <NotLoaded onRetry={retry} /> : <StartMark />
}

/** As the page itself shows it until the app runs. */
const StartMark = () => (
  <div className="m-start">
    <img src="/icon.svg" alt="Orbel" />
  </div>
)

function NotLoaded({ onRetry }: { onRetry: () => void }) {
  const { t } = useI18n()
  return (
    <Placeholder
      icon={<IconWarning />}
      title={t('mobile.not_loaded')}
      action={
        <button type="button" className="m-button" onClick={onRetry}>
          {t('mobile.not_loaded.retry')}
        </button>
      }
    />
  )
}
