import { useState } from 'react'
import {
  isMainlandMobileNumber,
  isSmsLoginEnabled,
  type LoginMethods,
  PHONE_NOT_REGISTERED,
  SMS_LOGIN_UNSUPPORTED,
  SMS_RATE_LIMITED,
} from '@/api/account/login-methods'
import { isClientVersionBlocked } from '@/api/account/update-policy'
import type { SignInFailure } from '@/client/account/sign-in'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { asPlainObject, asText } from '@/foundation/values/json-values'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { TextField } from '@/foundation/widgets/TextField'
import { AuthFields } from './AuthFields'
import { type LoginMethod, loadLoginPrefs, saveLoginPrefs } from './login-prefs'
import { PhoneFields } from './PhoneFields'
import { useSignInClient } from './sign-in-client'
import {
  isRefused,
  type Notice,
  PASSWORD_INPUT,
  type TypedTexts,
  USERNAME_INPUT,
  useAuthForm,
  useChosenMethod,
  useResendWait,
} from './use-auth-form'

interface LoginFormProps extends LoginOptions {
  onSwitchToRegister: (phone: string) => void
  onForgotPassword: () => void
}

export function LoginForm({ onSwitchToRegister, onForgotPassword, ...options }: LoginFormProps) {
  const { t } = useI18n()
  const login = useLogin(options)
  const { method, notice, phone, field } = login

  return (
    <fieldset className="m-login-form" disabled={login.busy}>
      <div className="m-login-methods">
        {login.offered.length > 1 && (
          <SegmentedControl
            label={t('auth.login')}
            options={login.offered.map((name) => ({
              value: name,
              label: t(`auth.login.${name}_tab`),
            }))}
            value={method}
            onChange={login.chooseMethod}
          />
        )}
      </div>
      <AuthFields
        key={method}
        busy={login.busy}
        notice={notice}
        noticeAction={
          notice?.code === PHONE_NOT_REGISTERED && (
            <button
              type="button"
              className="m-login-link"
              onClick={() => onSwitchToRegister(phone)}
            >
              {t('auth.login.go_register')}
            </button>
          )
        }
        submitText={t('auth.login')}
        submittingText={t('auth.logging_in')}
        onSubmit={login.signIn}
      >
        {method === 'sms' ? (
          <PhoneFields
            plain
            field={field}
            secondsLeft={login.secondsToNextCode}
            canSend={login.isPhoneValid}
            onSend={login.sendCode}
          />
        ) : (
          <>
            <TextField
              plain
              label={t('auth.login.account')}
              {...USERNAME_INPUT}
              {...field('username')}
            />
            <TextField
              plain
              label={t('auth.password')}
              {...PASSWORD_INPUT}
              {...field('password')}
            />
          </>
        )}
        <div className="m-login-aside">
          {method === 'password' && (
            <button type="button" className="m-login-link" onClick={onForgotPassword}>
              {t('auth.login.forgot_password')}
            </button>
          )}
        </div>
      </AuthFields>
      <p className="m-login-other">
        {t('auth.no_account')}{' '}
        <button type="button" className="m-login-link" onClick={() => onSwitchToRegister('')}>
          {t('auth.register')}
        </button>
      </p>
    </fieldset>
  )
}

interface LoginOptions {
  methods: LoginMethods
  typedTexts: TypedTexts
  initialError?: string
  ensureAgreement: () => Promise<boolean>
  onVersionBlocked: (refusal: SignInFailure) => void
}

/** Signs in with a code sent to the phone, or with a password. */
function useLogin({
  methods,
  typedTexts,
  initialError,
  ensureAgreement,
  onVersionBlocked,
}: LoginOptions) {
  const { t } = useI18n()
  const client = useSignInClient()
  const [prefs] = useState(loadLoginPrefs)
  const resendWait = useResendWait()
  const { values, change, field, busy, notice, noticeOf, setNotice, send } = useAuthForm(
    { phone: prefs.phone, code: '', username: prefs.username, password: '' },
    typedTexts,
    ensureAgreement,
    initialError,
  )
  const offered: LoginMethod[] = isSmsLoginEnabled(methods) ? ['sms', 'password'] : ['password']
  const [method, setMethod] = useChosenMethod(offered, prefs.method)
  const phone = values.phone.trim()
  const isPhoneValid = isMainlandMobileNumber(phone)

  function chooseMethod(chosen: LoginMethod) {
    setMethod(chosen)
    saveLoginPrefs({ method: chosen })
    setNotice(undefined)
  }

  function showRefusal(refusal: SignInFailure): Notice {
    if (refusal.code !== SMS_LOGIN_UNSUPPORTED) return noticeOf(refusal)
    chooseMethod('password')
    return { text: t('auth.login.sms_unsupported'), isError: true }
  }

  const sendCode = () =>
    send(async () => {
      const answer = await client.sendLoginSms(phone)
      const refused = isRefused(answer)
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
      change({ password: '' })
      const answer = await (method === 'sms'
        ? client.loginWithSms(phone, code)
        : client.login(username, password))

      if (isRefused(answer)) {
        if (!isClientVersionBlocked(answer)) return showRefusal(answer)
        onVersionBlocked(answer)
      } else if (method === 'password') {
        saveLoginPrefs({ username: username.trim() })
      } else {
        saveLoginPrefs({
          phone,
          username: asText(asPlainObject(answer.user)?.username) || username,
        })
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
