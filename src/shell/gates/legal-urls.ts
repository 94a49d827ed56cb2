import { joinServerUrl } from '@/api/http/server-url'
import type { Locale } from '@/foundation/i18n/locale'

const inLanguage = (locale: Locale) => (locale === 'zh' ? '' : '/en')

export const termsUrl = (serverUrl: string, locale: Locale) =>
  joinServerUrl(serverUrl, `/terms${inLanguage(locale)}`)

export const privacyPolicyUrl = (serverUrl: string, locale: Locale) =>
  joinServerUrl(serverUrl, `/privacy${inLanguage(locale)}`)
