import { joinServerUrl } from '@/api/http/server-url'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Locale } from '@/foundation/i18n/locale'
import { useSignInClient } from '../auth/sign-in-client'
import './gates.css'

/** The user agreement and the privacy policy, to stand within a sentence. */
export function LegalLinks() {
  const { t, locale } = useI18n()
  const serverUrl = useSignInClient().getServerUrl()
  return (
    <>
      <LegalLink url={termsUrl(serverUrl, locale.resolved)}>{t('legal.user_agreement')}</LegalLink>
      {t('legal.and')}
      <LegalLink url={privacyPolicyUrl(serverUrl, locale.resolved)}>
        {t('legal.privacy_policy')}
      </LegalLink>
    </>
  )
}

function LegalLink({ url, children }: { url: string; children: string }) {
  const client = useSignInClient()
  return (
    <a
      className="m-legal-link"
      href={url}
      onClick={(event) => {
        event.preventDefault()
        void client.openWebPreview(url)
      }}
    >
      {children}
    </a>
  )
}

const inLanguage = (locale: Locale) => (locale === 'zh' ? '' : '/en')

const termsUrl = (serverUrl: string, locale: Locale) =>
  joinServerUrl(serverUrl, `/terms${inLanguage(locale)}`)

export const privacyPolicyUrl = (serverUrl: string, locale: Locale) =>
  joinServerUrl(serverUrl, `/privacy${inLanguage(locale)}`)
