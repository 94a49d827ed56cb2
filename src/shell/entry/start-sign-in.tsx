import { Account } from '@/client/account/account'
import { registrationMembers } from '@/client/account/registration'
import { serverInfoMembers } from '@/client/account/server-info'
import type { MobileClient } from '@/client/mobile-client'
import { openAppearance } from '@/client/settings/appearance'
import { setClient } from '@/foundation/client-access'
import { translate } from '@/foundation/i18n/translate'
import type { Credentials } from '@/platform/credentials/credentials'
import { getHost } from '@/platform/host'
import { MobileLoginPage } from '../auth/MobileLoginPage'
import type { SignInClient } from '../auth/sign-in-client'
import { useBackButton } from '../navigation/use-back-button'
import { showPage, tellLanguage } from './show-page'

type App = typeof import('./start-app')
type SignInAnswer = Awaited<ReturnType<MobileClient['login']>>

/**
 * Shows the sign-in page by itself, with the few parts of the client that it needs; the rest of the app
 * comes while the user types. Ends with the client that has signed in.
 */
export function startSignIn(
  credentials: Credentials,
  loadApp: () => Promise<App>,
): Promise<MobileClient> {
  return new Promise((signedIn) => {
    const account = new Account(credentials)
    const { members: look, stop } = openAppearance(account)
    let built: MobileClient | undefined

    /** Signs in with the whole client, and lets it take over once that has succeeded. */
    async function signInWith(signIn: (client: MobileClient) => Promise<SignInAnswer>) {
      const app = await loadApp().catch(() => undefined)
      if (!app) return { error: translate(look.getResolvedLocale(), 'mobile.not_loaded') }
      built ??= app.buildClient(credentials)
      const answer = await signIn(built)
      if (built.getAuthStateSync().accessToken) {
        stop()
        app.showApp(built)
        signedIn(built)
      }
      return answer
    }

    const client: SignInClient = {
      ...serverInfoMembers(account),
      ...registrationMembers(account),
      ...look,
      openWebPreview: async (url) => getHost().outside.openInAppBrowser(url),
      login: (...input) => signInWith((client) => client.login(...input)),
      loginWithSms: (...input) => signInWith((client) => client.loginWithSms(...input)),
    }
    setClient(client)
    tellLanguage(client)
    showPage(client as MobileClient, <SignInPage />)
    document.addEventListener('input', () => void loadApp().catch(() => {}), { once: true })
  })
}

function SignInPage() {
  useBackButton(null)
  return <MobileLoginPage />
}
