import { useI18n } from '@/foundation/i18n/I18nProvider'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { TextField } from '@/foundation/widgets/TextField'
import { AuthFields } from '../auth-form/AuthFields'
import {
  CODE_INPUT,
  EMAIL_INPUT,
  NEW_PASSWORD_INPUT,
  PHONE_INPUT,
  USERNAME_INPUT,
} from '../auth-form/input-kinds'
import { SendCodeButton } from '../auth-form/SendCodeButton'
import { ActivationNotice } from './ActivationNotice'
import { type RegistrationOptions, useRegistration } from './use-registration'

interface RegisterFormProps extends RegistrationOptions {
  onSwitchToLogin: () => void
}

export function RegisterForm({ onSwitchToLogin, ...options }: RegisterFormProps) {
  const { t } = useI18n()
  const registration = useRegistration(options)
  const { offered, method, field, busy, notice, activation } = registration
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
          <>
            <TextField
              label={t('auth.register.phone')}
              error={errorOf('phone')}
              {...PHONE_INPUT}
              {...field('phone')}
            />
            <TextField
              label={t('auth.register.sms_code')}
              end={
                <SendCodeButton
                  secondsLeft={registration.secondsToNextCode}
                  onClick={registration.sendCode}
                />
              }
              {...CODE_INPUT}
              {...field('code')}
            />
          </>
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
