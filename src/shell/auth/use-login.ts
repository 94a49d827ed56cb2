/*
 * Drives the login form: it starts from the stored preferences, sends codes, signs in by code or
 * password, and stores what worked for next time. Both requests run inside `send` from
 * `useAuthForm`, and whatever notice they return is what the user sees. Refusals pass through
 * `showRefusal`, except that a blocked client version goes to the caller instead.
 */
import { useState } from 'react'
import {
  isMainlandMobileNumber,
  isSmsLoginEnabled,
  type LoginMethods,
  SMS_LOGIN_UNSUPPORTED,
  SMS_RATE_LIMITED,
} from '@/api/account/login-methods'
import { isClientVersionBlocked } from '@/api/account/update-policy'
import type { SignInFailure } from '@/client/app-life/sign-in'
import { useClient } from '@/client/ClientProvider'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { asText } from '@/foundation/values/json-values'
import { isRefused, type Notice, noticeOf, useAuthForm } from '../auth-form/use-auth-form'
import { useChosenMethod } from '../auth-form/use-chosen-method'
import { useResendWait } from '../auth-form/use-resend-wait'
import { type LoginMethod, loadLoginPrefs, saveLoginPrefs } from './login-prefs'

export interface LoginOptions {
  methods: LoginMethods
  initialError?: string
  ensureAgreement: () => Promise<boolean>
  onVersionBlocked: (refusal: SignInFailure) => void
}

/** Signs in with a code sent to the phone, or with a password. */
export function useLogin({
  methods,
  initialError,
  ensureAgreement,
  onVersionBlocked,
}: LoginOptions) {
  const { t } = useI18n()
  const client = useClient()
  // Passing the function itself makes React read the storage on mount only, so later saves don't
  // disturb the form.
  const [prefs] = useState(loadLoginPrefs)
  const resendWait = useResendWait()
  const { values, typed, change, field, busy, notice, setNotice, send } = useAuthForm(
    { phone: prefs.phone, code: '', username: prefs.username, password: '' },
    ensureAgreement,
    initialError,
  )
  // Password login is offered in either case; the server's methods decide only whether 'sms' joins
  // it.
  const offered: LoginMethod[] = isSmsLoginEnabled(methods) ? ['sms', 'password'] : ['password']
  const [method, setMethod] = useChosenMethod(offered, prefs.method, typed)
  const phone = values.phone.trim()
  const isPhoneValid = isMainlandMobileNumber(phone)

  function chooseMethod(chosen: LoginMethod) {
    setMethod(chosen)
    // Stored on choosing, not on success, so the choice survives a failed or abandoned sign-in.
    saveLoginPrefs({ method: chosen })
    setNotice(undefined)
  }

  function showRefusal(refusal: SignInFailure): Notice {
    if (refusal.code !== SMS_LOGIN_UNSUPPORTED) return noticeOf(refusal)
    // This clears the notice and stores 'password' as the preference. The text returned below
    // still appears, because `send` sets it afterwards.
    chooseMethod('password')
    return { text: t('auth.login.sms_unsupported'), isError: true }
  }

  const sendCode = () =>
    send(async () => {
      const answer = await client.sendLoginSms(phone)
      const refused = isRefused(answer)
      // A rate-limited refusal starts the wait too, since asking again right away would be
      // pointless. After other refusals the user may retry immediately.
      if (!refused || answer.code === SMS_RATE_LIMITED) resendWait.start()
      if (refused) return showRefusal(answer)
      return { text: asText(answer.message) || t('auth.register.sms_sent') }
    })

  async function signIn() {
    if (method === 'sms' && !isPhoneValid) {
      setNotice({ text: t('auth.register.invalid_phone'), isError: true })
      return
    }
    await send(async () => {
      const { code, username, password } = values
      // The password is taken out first and then blanked in the form, so it has to be typed again
      // after a failure.
      change({ password: '' })
      const answer = await (method === 'sms'
        ? client.loginWithSms(phone, code)
        : client.login(username, password))

      if (isRefused(answer)) {
        if (!isClientVersionBlocked(answer)) return showRefusal(answer)
        // Nothing is returned here, so the form shows no notice of its own beside what the caller
        // does with the refusal.
        onVersionBlocked(answer)
      } else if (method === 'password') {
        saveLoginPrefs({ username: username.trim() })
      } else {
        // The user never typed a name for a code login, so it is taken from the signed-in state;
        // without one, the form's username is kept.
        saveLoginPrefs({ phone, username: client.getAuthStateSync().user?.username || username })
      }
    })
  }

  return {
    offered,
    method,
    chooseMethod,
    field,
    busy,
    notice,
    phone,
    isPhoneValid,
    secondsToNextCode: resendWait.secondsLeft,
    sendCode,
    signIn,
  }
}
