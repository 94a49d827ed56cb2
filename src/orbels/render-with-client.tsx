import type { ReactNode } from 'react'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'

/** For tests: draws something with as much of a client as it needs. */
export const renderWithClient = (client: object, children: ReactNode) =>
  render(
    <ClientProvider client={client as MobileClient}>
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>{children}</I18nProvider>
    </ClientProvider>,
  )
