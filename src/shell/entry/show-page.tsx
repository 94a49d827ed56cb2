import { type ReactNode, StrictMode, useEffect, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { ClientProvider, useClient } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { withAcceptLanguage } from '@/foundation/i18n/accept-language'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { applyTheme, type ResolvedTheme } from '@/foundation/theme/theme'
import { useTheme } from '@/foundation/theme/use-theme'
import { getHost } from '@/platform/host'
import { IS_ANDROID } from '@/platform/platform-name'
import { PrivacyConsentGate } from '../gates/PrivacyConsentGate'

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

/** The colours of the top bar in each theme, whatever the palette. */
const BACKGROUNDS: Record<ResolvedTheme, string> = { light: '#f4f4f6', dark: '#18191e' }

async function applyStatusBarTheme(theme: ResolvedTheme): Promise<void> {
  try {
    const { statusBar } = getHost()
    await statusBar.setStyle(theme)
    if (IS_ANDROID) await statusBar.overlayWithBackground(BACKGROUNDS[theme])
  } catch {
    // A status bar of the wrong colour is no reason to bother anybody.
  }
}

function StatusBarThemeSync({ children }: { children: ReactNode }) {
  const { resolved } = useTheme().theme
  useEffect(() => void applyStatusBarTheme(resolved), [resolved])
  return children
}
