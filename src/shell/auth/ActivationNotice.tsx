import { useState } from 'react'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { asText } from '@/foundation/values/json-values'
import { Banner } from '@/foundation/widgets/Banner'
import { FormNotice } from './AuthFields'
import { useSignInClient } from './sign-in-client'
import { isRefused, type Notice, useResendWait } from './use-auth-form'

const REGISTER_SMS_MAX_RESENDS = 3

export interface Activation {
  email: string
  mailSent: boolean
}

interface ActivationNoticeProps {
  activation: Activation
  onBackToLogin: () => void
}

/** The account exists, but opens only by the link in a mail. */
export function ActivationNotice({
  activation: { email, mailSent },
  onBackToLogin,
}: ActivationNoticeProps) {
  const { t } = useI18n()
  const client = useSignInClient()
  const [resends, setResends] = useState(0)
  const [sentText, setSentText] = useState('')
  const { secondsLeft, start: startWait } = useResendWait()
  const isLimitReached = resends === REGISTER_SMS_MAX_RESENDS

  const resend = useAction(async () => {
    const answer = await client.resendActivation(email)
    if (isRefused(answer)) throw new Error(answer.error)
    setSentText(asText(answer.message) || t('auth.register.resend_success'))
    setResends(resends + 1)
    startWait()
  })

  function notice(): Notice | undefined {
    if (resend.error) return { text: resend.error, isError: true }
    if (isLimitReached && secondsLeft === 0) return { text: t('auth.register.resend_limit') }
    return resend.done ? { text: sentText } : undefined
  }

  return (
    <div className="m-login-form is-centered">
      <h2 className="m-login-title">{t('auth.register.email_success_title')}</h2>
      <FormNotice notice={notice()} />
      <div className="m-login-fields">
        <p>{t('auth.register.email_success_message', { email })}</p>
        {!mailSent && resends === 0 && (
          <Banner tone="warning">{t('auth.register.email_not_sent')}</Banner>
        )}
        <button
          type="button"
          className="m-button is-wide"
          disabled={resend.busy || secondsLeft > 0 || isLimitReached}
          onClick={resend.run}
        >
          {secondsLeft > 0
            ? t('auth.register.resend_countdown', { seconds: secondsLeft })
            : t('auth.register.resend_activation')}
        </button>
        <button type="button" className="m-button is-quiet is-wide" onClick={onBackToLogin}>
          {t('auth.register.back_to_login')}
        </button>
      </div>
    </div>
  )
}
