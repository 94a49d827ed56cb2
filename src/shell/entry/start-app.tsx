import { StrictMode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { installChatOpenMetrics } from '@/chat/open-timing/chat-open-metrics'
import { ClientProvider, useClient } from '@/client/ClientProvider'
import { type MobileClient, openClient } from '@/client/mobile-client'
import { APP_VERSION } from '@/foundation/build-config'
import { setClient } from '@/foundation/client-access'
import { withAcceptLanguage } from '@/foundation/i18n/accept-language'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { applyTheme } from '@/foundation/theme/theme'
import type { Credentials } from '@/platform/credentials/credentials'
import { IS_ANDROID, platformName } from '@/platform/platform-name'
import { installWebContentProbe } from '../diagnostics/web-content-probe'
import { PrivacyConsentGate } from '../gates/PrivacyConsentGate'
import { applyStatusBarTheme, StatusBarThemeSync } from '../layout/status-bar-theme'
import { MobileShell } from '../MobileShell'

/** Builds the one client object, then the screens around it. Runs once per page. */
export function startApp(credentials: Credentials): MobileClient {
  const client = openClient(credentials).client
  setClient(client)

  window.fetch = withAcceptLanguage(window.fetch.bind(window), {
    serverUrl: client.getServerUrl,
    locale: client.getResolvedLocale,
  })
  installChatOpenMetrics(platformName, APP_VERSION)
  if (platformName === 'ios') installWebContentProbe()
  if (IS_ANDROID) document.documentElement.classList.add('plt-android')

  const theme = client.getThemeSync()
  applyTheme(theme)
  void applyStatusBarTheme(theme.resolved)

  const root = document.getElementById('root')
  if (!root) throw new Error('The page has no element with the id "root"')
  createRoot(root).render(
    <StrictMode>
      <ClientProvider client={client}>
        <LocaleBootstrap />
      </ClientProvider>
    </StrictMode>,
  )
  return client
}

function LocaleBootstrap() {
  const client = useClient()
  const [initialLocale] = useState(client.getLocaleSync)
  return (
    <I18nProvider initialLocale={initialLocale}>
      <StatusBarThemeSync>
        <PrivacyConsentGate>
          <MobileShell />
        </PrivacyConsentGate>
      </StatusBarThemeSync>
    </I18nProvider>
  )
}
