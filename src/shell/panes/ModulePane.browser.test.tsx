import { ErrorBoundary } from 'react-error-boundary'
import { expect, it, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { FailedScreen } from './ModulePane'

function Screen({ fault }: { fault: { present: boolean } }) {
  if (fault.present) throw new Error('broken')
  return <p>Well again</p>
}

it('a screen that failed can be opened again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const fault = { present: true }
  const page = await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <ErrorBoundary FallbackComponent={FailedScreen}>
        <Screen fault={fault} />
      </ErrorBoundary>
    </I18nProvider>,
  )

  await expect.element(page.getByText('This screen stopped working.')).toBeVisible()
  fault.present = false
  await page.getByRole('button', { name: 'Open it again' }).click()
  await expect.element(page.getByText('Well again')).toBeVisible()
})
