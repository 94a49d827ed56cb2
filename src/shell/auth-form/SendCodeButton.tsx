import { useI18n } from '@/foundation/i18n/I18nProvider'

interface SendCodeButtonProps {
  /** Until another code may be sent. */
  secondsLeft: number
  disabled?: boolean
  onClick: () => void
}

export function SendCodeButton({ secondsLeft, disabled, onClick }: SendCodeButtonProps) {
  const { t } = useI18n()
  return (
    <button
      type="button"
      className="m-button m-login-send"
      disabled={disabled || secondsLeft > 0}
      onClick={onClick}
    >
      {secondsLeft > 0
        ? t('auth.register.sms_countdown', { seconds: secondsLeft })
        : t('auth.register.send_sms')}
    </button>
  )
}
