import { type ReactNode, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { readLocal, writeLocal } from '@/foundation/state/local-store'
import { getHost } from '@/platform/host'
import { IS_ANDROID, IS_NATIVE } from '@/platform/platform-name'
import { WelcomeCard } from '../auth/WelcomeCard'
import { LegalLinks } from './LegalLinks'

const KEY = 'orbel_privacy_consent'
const ACCEPTED = '1'

/** On a phone, nothing of the app starts before its user has agreed to the terms. */
export function PrivacyConsentGate({ children }: { children: ReactNode }) {
  const [accepted, setAccepted] = useState(() => !IS_NATIVE || readLocal(KEY) === ACCEPTED)
  const [declined, setDeclined] = useState(false)
  if (accepted) return children

  const accept = () => {
    writeLocal(KEY, ACCEPTED)
    setAccepted(true)
  }
  return (
    <WelcomeCard>
      {declined ? (
        <Declined onReview={() => setDeclined(false)} />
      ) : (
        <Question onAgree={accept} onDisagree={() => setDeclined(true)} />
      )}
    </WelcomeCard>
  )
}

function Question({ onAgree, onDisagree }: { onAgree: () => void; onDisagree: () => void }) {
  const { t } = useI18n()
  return (
    <section className="m-consent">
      <h2>{t('consent.title')}</h2>
      <p>
        {t('consent.body_prefix')}
        <LegalLinks />
        {t('consent.body_suffix')}
      </p>
      <ul>
        <li>{t('consent.point_account')}</li>
        <li>{t('consent.point_content')}</li>
        <li>{t('consent.point_permissions')}</li>
      </ul>
      <div className="m-consent-actions">
        <button type="button" className="m-button" onClick={onDisagree}>
          {t('consent.disagree')}
        </button>
        <button type="button" className="m-button is-primary" onClick={onAgree}>
          {t('consent.agree')}
        </button>
      </div>
    </section>
  )
}

function Declined({ onReview }: { onReview: () => void }) {
  const { t } = useI18n()
  return (
    <section className="m-consent">
      <h2>{t('consent.declined_title')}</h2>
      <p>
        {t('consent.declined_body_prefix')}
        <LegalLinks />
        {t('consent.declined_body_suffix')}
      </p>
      <div className="m-consent-actions">
        {IS_ANDROID && (
          <button type="button" className="m-button" onClick={getHost().app.exit}>
            {t('consent.exit')}
          </button>
        )}
        <button type="button" className="m-button is-primary" onClick={onReview}>
          {t('consent.review_again')}
        </button>
      </div>
    </section>
  )
}
