import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { WorkspaceFileModal } from './WorkspaceFileModal'

test.each([
  ['notes.txt', 'Bring the umbrella.', 'Bring the umbrella.'],
  ['report.pdf', '%PDF-1.7\n\0\ufffd', "This kind of file can't be previewed in the app."],
])('of %s the user sees words, not signs without a meaning', async (path, content, shown) => {
  await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <WorkspaceFileModal artifact={{ path, content }} onClose={() => {}} />
    </I18nProvider>,
  )
  await expect.element(page.getByText(shown, { exact: true })).toBeVisible()
})
