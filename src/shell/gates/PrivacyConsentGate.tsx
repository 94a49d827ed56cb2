import { type ReactNode, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { readLocal, writeLocal } from '@/foundation/local-store'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { getHost } from '@/platform/host'
import { IS_ANDROID, IS_NATIVE } from '@/platform/platform-name'
import { LegalLinks } from './LegalLinks'

const KEY = 'orbel_privacy_consent'
const ACCEPTED = '1'

/** On a phone nothing of the app starts before its user has agreed to the terms. */
export function PrivacyConsentGate({ children }: { children: ReactNode }) {
  const { t } = useI18n()
  const [accepted, setAccepted] = useState(() => !IS_NATIVE || readLocal(KEY) === ACCEPTED)
  const [declined, setDeclined] = useState(false)
  if (accepted) return children

  const accept = () => {
    writeLocal(KEY, ACCEPTED)
    setAccepted(true)
  }

  if (declined) {
    return (
      <ModalDialog
        title={t('consent.declined_title')}
        actions={
          <>
            {IS_ANDROID && (
              <button type="button" className="m-button" onClick={getHost().app.exit}>
                {t('consent.exit')}
              </button>
            )}
            <button
              type="button"
              className="m-button is-primary"
              onClick={() => setDeclined(false)}
            >
              {t('consent.review_again')}
            </button>
          </>
        }
      >
        {t('consent.declined_body_prefix')}
        <LegalLinks />
        {t('consent.declined_body_suffix')}
      </ModalDialog>
    )
  }

  return (
    <ModalDialog
      title={t('consent.title')}
      actions={
        <>
          <button type="button" className="m-button" onClick={() => setDeclined(true)}>
            {t('consent.disagree')}
          </button>
          <button type="button" className="m-button is-primary" onClick={accept}>
            {t('consent.agree')}
          </button>
        </>
      }
    >
      <p>
        {t('consent.body_prefix')}
        <LegalLinks />
        {t('consent.body_suffix')}
      </p>
      <ul className="m-consent-points">
        <li>{t('consent.point_account')}</li>
        <li>{t('consent.point_content')}</li>
        <li>{t('consent.point_permissions')}</li>
      </ul>
    </ModalDialog>
  )
}
