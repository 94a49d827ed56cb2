import { type ReactNode, StrictMode, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { ClientProvider, useClient } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { withAcceptLanguage } from '@/foundation/i18n/accept-language'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { applyTheme } from '@/foundation/theme/theme'
import { PrivacyConsentGate } from '../gates/PrivacyConsentGate'
import { applyStatusBarTheme, StatusBarThemeSync } from '../layout/status-bar-theme'

let page: Root | undefined
const plainFetch = window.fetch.bind(window)

/** From now on our server hears which language the user reads. */
export function tellLanguage({
  getServerUrl,
  getResolvedLocale,
}: Pick<MobileClient, 'getServerUrl' | 'getResolvedLocale'>): void {
  window.fetch = withAcceptLanguage(plainFetch, {
    serverUrl: getServerUrl,
    locale: getResolvedLocale,
  })
}

/** Takes the place of what the page showed before. */
export function showPage(client: MobileClient, content: ReactNode): void {
  const theme = client.getThemeSync()
  applyTheme(theme)
  void applyStatusBarTheme(theme.resolved)

  const element = document.getElementById('root')
  if (!element) throw new Error('The page has no element with the id "root"')
  page?.unmount()
  page = createRoot(element)
  page.render(
    <StrictMode>
      <ClientProvider client={client}>
        <LocaleBootstrap>{content}</LocaleBootstrap>
      </ClientProvider>
    </StrictMode>,
  )
}

function LocaleBootstrap({ children }: { children: ReactNode }) {
  const client = useClient()
  const [initialLocale] = useState(client.getLocaleSync)
  return (
    <I18nProvider initialLocale={initialLocale}>
      <StatusBarThemeSync>
        <PrivacyConsentGate>{children}</PrivacyConsentGate>
      </StatusBarThemeSync>
    </I18nProvider>
  )
}
