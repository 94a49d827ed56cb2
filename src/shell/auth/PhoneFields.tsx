/*
 * Draws the phone number and message code inputs as a pair, with the send button at the end of the
 * code field. It holds no text itself: the caller's `field` supplies each input's props, and the
 * remaining props go straight on to the button.
 */
import type { ComponentProps } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { TextField } from '@/foundation/widgets/TextField'
import { CODE_INPUT, PHONE_INPUT } from './use-auth-form'

interface PhoneFieldsProps extends SendCodeButtonProps {
  /**
   * Its result is spread last, so it wins over the label, error and input constants where they
   * share a name.
   */
  field: (name: 'phone' | 'code') => ComponentProps<'input'>
  /** What is wrong with the number. */
  error?: string | false
  plain?: boolean
}

/** A phone number, and the code that is sent to it. */
export function PhoneFields({ field, error, plain, ...sending }: PhoneFieldsProps) {
  const { t } = useI18n()
  return (
    <>
      <TextField
        label={t('auth.register.phone')}
        error={error}
        plain={plain}
        {...PHONE_INPUT}
        {...field('phone')}
      />
      <TextField
        label={t('auth.register.sms_code')}
        end={<SendCodeButton {...sending} />}
        plain={plain}
        {...CODE_INPUT}
        {...field('code')}
      />
    </>
  )
}

interface SendCodeButtonProps {
  /** Until another code may be sent. */
  secondsLeft: number
  /**
   * Counts as true when left out, so then only the countdown disables the button.
   */
  canSend?: boolean
  onSend: () => void
}

function SendCodeButton({ secondsLeft, canSend = true, onSend }: SendCodeButtonProps) {
  const { t } = useI18n()
  return (
    <button
      type="button"
      className="m-button m-login-send"
      disabled={!canSend || secondsLeft > 0}
      onClick={onSend}
    >
      {secondsLeft > 0
        ? t('auth.register.sms_countdown', { seconds: secondsLeft })
        : t('auth.register.send_sms')}
    </button>
  )
}
