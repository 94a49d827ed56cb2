/*
 * Renders the upgrade dialog in a real browser and checks that consent given for one report does
 * not carry over to the next. It also checks that an error is brought into view on a small screen.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import '@/foundation/styles/index.css'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { MiniprogUpgradeReport } from '../service/records'
import { MiniprogUpgradeDialog } from './UpgradeDialog'

// The low height lets the sheet outgrow the screen, which gives the visibility check below
// something to prove.
beforeEach(() => page.viewport(360, 480))
// Sets a common size again, so that the small one does not reach later tests.
afterEach(() => page.viewport(390, 844))

const version = { version: '1.0.0', dataVersion: 1, publisher: { kind: 'unknown' } } as const
/**
 * `samePublisher: false` brings up the checkbox and locks the update button until it is ticked;
 * `blocked` is left out, as it would remove both.
 */
const report: MiniprogUpgradeReport = {
  token: 'a',
  name: 'Diary',
  samePublisher: false,
  relation: 'other',
  installed: { ...version, modified: true },
  incoming: version,
  added: [],
  reach: { dataFiles: 2, secrets: ['KEY'], domains: ['api.example.com'] },
}

const dialogFor = (shown: MiniprogUpgradeReport, error?: string) => (
  <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
    <MiniprogUpgradeDialog
      report={shown}
      busy={false}
      error={error}
      onCancel={() => {}}
      onConfirm={() => {}}
    />
  </I18nProvider>
)

test('who has agreed to a replacement is asked anew once it would be another one', async () => {
  const { rerender } = await render(dialogFor(report))
  const consent = page.getByRole('checkbox')
  const update = page.getByRole('button', { name: 'Update' })
  await consent.click()
  await expect.element(update).toBeEnabled()

  // The spread creates a new object, and the dialog compares reports by identity.
  await rerender(dialogFor({ ...report, token: 'b' }, 'Something has changed'))
  // A ratio of 1 asks for the whole line to be visible, not just its edge.
  await expect.element(page.getByText('Something has changed')).toBeInViewport({ ratio: 1 })
  await expect.element(consent).not.toBeChecked()
  await expect.element(update).toBeDisabled()
})
