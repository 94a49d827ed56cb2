/*
 * Runs the signed-out screen: it switches between the login and register forms and holds what both
 * of them need, namely the agreement checkbox, a version refusal and the texts typed so far. The
 * login methods are fetched again whenever the open form changes, and nothing is drawn until a
 * first set is known. Each form calls back into the page to switch forms or to ask for consent. A
 * finished phone registration also comes back here, is signed in at once, and falls back to the
 * login form if that fails.
 */
import { useEffect, useState } from 'react'
import { DEFAULT_LOGIN_METHODS, type LoginMethods } from '@/api/account/login-methods'
import { isClientVersionBlocked } from '@/api/account/update-policy'
import { joinServerUrl } from '@/api/http/server-url'
import type { SignInFailure } from '@/client/account/sign-in'
import { ask } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { failureText } from '@/foundation/network/failure-text'
import { LegalLinks } from '../gates/LegalLinks'
import { VersionBlockedDialog } from '../gates/VersionPolicyDialogs'
import { EnvironmentBanner } from './EnvironmentBanner'
import { LoginForm } from './LoginForm'
import { saveLoginPrefs } from './login-prefs'
import { RegisterForm } from './RegisterForm'
import { useSignInClient } from './sign-in-client'
import type { TypedTexts } from './use-auth-form'
import { WelcomeCard } from './WelcomeCard'

interface Shown {
  form: 'login' | 'register'
  error?: string
}

/** The whole screen while nobody is signed in; the shell leaves it as soon as somebody is. */
export function MobileLoginPage() {
  const { t } = useI18n()
  const client = useSignInClient()
  const [shown, setShown] = useState<Shown>({ form: 'login' })
  // Deliberately without a setter: the forms write into these objects in place, which causes no
  // render here but keeps the texts when a switch unmounts the form.
  const [typed] = useState<Record<Shown['form'], TypedTexts>>({ login: {}, register: {} })
  const methods = useLoginMethods(shown.form)
  const [agreed, setAgreed] = useState(false)
  const [versionRefusal, setVersionRefusal] = useState<SignInFailure>()

  const showLogin = () => setShown({ form: 'login' })
  // Only the register form takes the back action, which then leads to the login form; on the login
  // form no handler is given.
  useBackHandler(shown.form === 'register' ? showLogin : undefined)

  // An earlier yes is reused without asking. The answer also goes into the checkbox, so agreeing
  // in the dialog ticks it.
  async function ensureAgreement(): Promise<boolean> {
    const agrees = agreed || (await ask(t('auth.agreement.confirm')))
    setAgreed(agrees)
    return agrees
  }

  // Failures end up in state instead of being thrown, so registerWithPhone in RegisterForm carries
  // on and empties its fields.
  async function signInNewAccount(username: string, password: string): Promise<void> {
    saveLoginPrefs({ username })
    // useAuthForm lets typed texts override initial values, so an old login text left here would
    // win over them.
    typed.login = {}
    try {
      const answer = await client.login(username, password)
      if (answer.error === undefined) return
      const isBlocked = isClientVersionBlocked(answer)
      if (isBlocked) setVersionRefusal(answer)
      // For a blocked version the form gets no error text, since the refusal has gone to
      // versionRefusal for the dialog.
      setShown({ form: 'login', error: isBlocked ? undefined : failureText(t, answer.error) })
    } catch (reason) {
      setShown({ form: 'login', error: failureText(t, reason) })
    }
  }

  if (!methods) return null

  return (
    <WelcomeCard>
      {shown.form === 'register' ? (
        <RegisterForm
          methods={methods.methods}
          typedTexts={typed.register}
          ensureAgreement={ensureAgreement}
          onSwitchToLogin={showLogin}
          onPhoneRegistered={signInNewAccount}
        />
      ) : (
        <LoginForm
          methods={methods}
          typedTexts={typed.login}
          initialError={shown.error}
          ensureAgreement={ensureAgreement}
          onVersionBlocked={setVersionRefusal}
          onSwitchToRegister={(phone) => {
            // Must be written before the switch, because the register form reads its typed texts
            // only when it mounts.
            if (phone) typed.register.phone = phone
            setShown({ form: 'register' })
          }}
          onForgotPassword={() =>
            client.openWebPreview(joinServerUrl(client.getServerUrl(), '/forgot-password'))
          }
        />
      )}
      <label className="m-login-agreement">
        <input
          type="checkbox"
          checked={agreed}
          onChange={(event) => setAgreed(event.target.checked)}
        />
        <span>
          {t('auth.agreement.prefix')}
          <LegalLinks />
        </span>
      </label>
      <EnvironmentBanner />
      {versionRefusal?.versionPolicy && (
        <VersionBlockedDialog
          policy={versionRefusal.versionPolicy}
          error={versionRefusal.error}
          onClose={() => setVersionRefusal(undefined)}
        />
      )}
    </WelcomeCard>
  )
}

const PATIENCE_MS = 1000

/**
 * How the server lets people in. A form must not change under the user's fingers, so there is
 * nothing to show until the answer comes, but no slow network holds it up for long.
 */
function useLoginMethods(openForm: string): LoginMethods | undefined {
  const client = useSignInClient()
  const [methods, setMethods] = useState<LoginMethods>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: each form asks again
  useEffect(() => {
    let active = true
    // The defaults fill in only if nothing is known yet. With an answer after 1400 ms, they appear
    // at 1000 ms and are then replaced; on a later form switch the earlier answer stays.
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
      // Keeps an answer that arrives after the form has changed or the page has gone from
      // overwriting newer state.
      active = false
      clearTimeout(patience)
      window.removeEventListener('online', load)
    }
  }, [client, openForm])

  return methods
}
