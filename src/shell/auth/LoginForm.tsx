import { PHONE_NOT_REGISTERED } from '@/api/account/login-methods'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { AuthFields } from '../auth-form/AuthFields'
import { CODE_INPUT, PASSWORD_INPUT, PHONE_INPUT, USERNAME_INPUT } from '../auth-form/input-kinds'
import { PlainField } from '../auth-form/PlainField'
import { SendCodeButton } from '../auth-form/SendCodeButton'
import { type LoginOptions, useLogin } from './use-login'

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
          <>
            <PlainField label={t('auth.register.phone')} {...PHONE_INPUT} {...field('phone')} />
            <div className="m-field-line">
              <PlainField label={t('auth.register.sms_code')} {...CODE_INPUT} {...field('code')} />
              <SendCodeButton
                secondsLeft={login.secondsToNextCode}
                disabled={!login.isPhoneValid}
                onClick={login.sendCode}
              />
            </div>
          </>
        ) : (
          <>
            <PlainField
              label={t('auth.login.account')}
              {...USERNAME_INPUT}
              {...field('username')}
            />
            <PlainField label={t('auth.password')} {...PASSWORD_INPUT} {...field('password')} />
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
