/*
 * Registers an account by phone or by email and draws the form for it. `useRegistration` holds the
 * logic on top of `useAuthForm`, whose `send` asks for consent, marks the form busy and shows the
 * notice that a request returns. Phone registration ends by handing username and password to the
 * page for sign-in, while email registration replaces the form with an activation notice. Local
 * checks run before `send`, so a mistake costs neither a consent question nor a request.
 */
import { useState } from 'react'
import { isMainlandMobileNumber, type LoginMethods } from '@/api/account/login-methods'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { asText } from '@/foundation/values/json-values'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { TextField } from '@/foundation/widgets/TextField'
import { type Activation, ActivationNotice } from './ActivationNotice'
import { AuthFields } from './AuthFields'
import { PhoneFields } from './PhoneFields'
import { useSignInClient } from './sign-in-client'
import {
  EMAIL_INPUT,
  isRefused,
  NEW_PASSWORD_INPUT,
  type Notice,
  type TypedTexts,
  USERNAME_INPUT,
  useAuthForm,
  useChosenMethod,
  useResendWait,
} from './use-auth-form'

interface RegisterFormProps extends RegistrationOptions {
  onSwitchToLogin: () => void
}

export function RegisterForm({ onSwitchToLogin, ...options }: RegisterFormProps) {
  const { t } = useI18n()
  const registration = useRegistration(options)
  const { offered, method, field, busy, notice, activation } = registration
  // Gives false unless the current notice names this field, so a general notice marks no input.
  const errorOf = (name: string) => notice?.field === name && notice.text

  if (activation)
    return <ActivationNotice activation={activation} onBackToLogin={onSwitchToLogin} />

  return (
    <fieldset className="m-login-form" disabled={busy}>
      <h2 className="m-login-title">{t('auth.register.title')}</h2>
      {offered.length > 1 && (
        <SegmentedControl
          label={t('auth.register.title')}
          options={offered.map((name) => ({ value: name, label: t(`auth.register.${name}_tab`) }))}
          value={method}
          onChange={registration.chooseMethod}
        />
      )}
      <AuthFields
        key={method}
        busy={busy}
        notice={notice}
        submitText={t('auth.register.submit')}
        submittingText={t('auth.register.submitting')}
        onSubmit={registration.register}
      >
        {method === 'phone' && (
          <PhoneFields
            field={field}
            error={errorOf('phone')}
            secondsLeft={registration.secondsToNextCode}
            onSend={registration.sendCode}
          />
        )}
        <TextField label={t('auth.username')} {...USERNAME_INPUT} {...field('username')} />
        {method === 'email' && (
          <TextField label={t('auth.register.email')} {...EMAIL_INPUT} {...field('email')} />
        )}
        <TextField label={t('auth.password')} {...NEW_PASSWORD_INPUT} {...field('password')} />
        <TextField
          label={t('auth.register.confirm_password')}
          error={errorOf('confirmation')}
          {...NEW_PASSWORD_INPUT}
          {...field('confirmation')}
        />
      </AuthFields>
      <p className="m-login-other">
        {t('auth.register.have_account')}{' '}
        <button type="button" className="m-login-link" onClick={onSwitchToLogin}>
          {t('auth.login')}
        </button>
      </p>
    </fieldset>
  )
}

/** The server refused with a code and no text. */
const WORDLESS = /^HTTP \d+$/

type Method = LoginMethods['methods'][number]

interface RegistrationOptions {
  methods: Method[]
  typedTexts: TypedTexts
  ensureAgreement: () => Promise<boolean>
  onPhoneRegistered: (username: string, password: string) => Promise<void>
}

/**
 * Serves both as the initial values and as the change that wipes the form after success, so a new
 * field belongs here to be covered by both.
 */
const EMPTY_FORM = {
  phone: '',
  code: '',
  username: '',
  email: '',
  password: '',
  confirmation: '',
}

/** Creates an account for a phone number, or for an email address that a link activates. */
function useRegistration({
  methods,
  typedTexts,
  ensureAgreement,
  onPhoneRegistered,
}: RegistrationOptions) {
  const { t } = useI18n()
  const client = useSignInClient()
  // Set once the server turns email registration down, and kept until the form unmounts.
  const [emailIsRefused, setEmailIsRefused] = useState(false)
  const [activation, setActivation] = useState<Activation>()
  const resendWait = useResendWait()
  const { values, change, field, busy, notice, noticeOf, setNotice, send } = useAuthForm(
    EMPTY_FORM,
    typedTexts,
    ensureAgreement,
  )
  // After such a refusal only 'phone' is left: useChosenMethod moves the choice from 'email' to
  // 'phone' on the next render, and the tabs vanish because one option remains.
  const offered: Method[] = emailIsRefused ? ['phone'] : methods
  const [method, setMethod] = useChosenMethod(offered, 'phone')

  function chooseMethod(chosen: Method) {
    setMethod(chosen)
    // A notice about the other method's fields would make no sense after the switch.
    setNotice(undefined)
  }

  const wrongPhone = (): Notice | undefined =>
    isMainlandMobileNumber(values.phone)
      ? undefined
      : { text: t('auth.register.invalid_phone'), isError: true, field: 'phone' }

  const wrongPassword = (): Notice | undefined =>
    values.password === values.confirmation
      ? undefined
      : { text: t('auth.register.password_mismatch'), isError: true, field: 'confirmation' }

  async function sendCode() {
    const mistake = wrongPhone()
    if (mistake) return setNotice(mistake)
    await send(async () => {
      const answer = await client.sendRegisterSms(values.phone)
      if (isRefused(answer)) return noticeOf(answer)
      // The wait starts only after the server has accepted, so a refused request can be repeated
      // at once.
      resendWait.start()
      return { text: t('auth.register.sms_sent') }
    })
  }

  async function registerWithPhone(): Promise<Notice | undefined> {
    const answer = await client.registerWithPhone(values)
    if (isRefused(answer)) return noticeOf(answer)
    // Shown directly instead of returned, because `send` would display a returned notice only
    // after the sign-in below has finished. Returning nothing then clears it.
    setNotice({ text: asText(answer.message) || t('auth.register.phone_success') })
    // The username is trimmed for the sign-in, so " ann " goes in as "ann"; the password is passed
    // exactly as typed.
    await onPhoneRegistered(values.username.trim(), values.password)
    // `change` also writes to the page's typed texts, so the password does not linger there even
    // if the login form has already taken this one's place.
    change(EMPTY_FORM)
  }

  async function registerWithEmail(): Promise<Notice | undefined> {
    const answer = await client.registerWithEmail(values)
    if (isRefused(answer)) {
      // Any other refusal keeps email on offer and simply shows its text.
      if (answer.code !== 'EMAIL_REGISTRATION_DISABLED') return noticeOf(answer)
      setEmailIsRefused(true)
      // "HTTP 403" matches WORDLESS and is replaced by a translated sentence; an error with real
      // wording is kept.
      const error = WORDLESS.test(answer.error) ? t('auth.register.email_disabled') : answer.error
      return noticeOf({ ...answer, error })
    }
    // The server's address is preferred, with the typed one as fallback. Only an explicit
    // `emailSent: false` counts as not sent; a missing value counts as sent.
    setActivation({
      email: asText(answer.email) || values.email.trim(),
      mailSent: answer.emailSent !== false,
    })
    change(EMPTY_FORM)
  }

  async function register() {
    // The phone number is checked only for the phone method, and before the passwords, so one
    // mistake is shown at a time.
    const mistake = (method === 'phone' && wrongPhone()) || wrongPassword()
    if (mistake) setNotice(mistake)
    else await send(method === 'phone' ? registerWithPhone : registerWithEmail)
  }

  return {
    offered,
    method,
    chooseMethod,
    field,
    busy,
    notice,
    activation,
    secondsToNextCode: resendWait.secondsLeft,
    sendCode,
    register,
  }
}
