import { expect, test } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { SecretsOperation } from '@/api/secrets/cloud-secrets'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { CloudSecretsPanel } from './CloudSecretsPanel'

/** The panel of an account with these secrets, whose server may be down at first. Answers what it is asked for. */
async function show(names: string[], failures = 0) {
  const operations: SecretsOperation[] = []
  let secrets = names.map((name) => ({ id: name, name }))
  const client = {
    onAuthStateChanged: () => () => {},
    async cloudSecrets(operation: SecretsOperation) {
      operations.push(operation)
      if (failures-- > 0) return { ok: false, status: 503, error: 'Busy' }
      if (operation.op === 'delete') secrets = secrets.filter(({ id }) => id !== operation.id)
      const pasteWarning = { count: 0, muted: false }
      const overview = { vaultAvailable: true, secrets, leaks: [], pasteWarning }
      return { ok: true, overview }
    },
  } as unknown as MobileClient
  await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <ClientProvider client={client}>
        <CloudSecretsPanel onOpenUrl={() => {}} />
      </ClientProvider>
    </I18nProvider>,
  )
  return operations
}

const buttonOf = (secret: string, name: string) =>
  page.getByRole('group', { name: secret }).getByRole('button', { name })

test('a value that is being typed outlasts what happens to other secrets', async () => {
  await show(['MAIL_KEY', 'MAP_KEY', 'OLD_KEY'])
  await buttonOf('MAIL_KEY', 'Edit').click()
  const value = page.getByLabelText('New value (optional)')
  await value.fill('typed by hand')

  await buttonOf('OLD_KEY', 'Delete').click()
  await buttonOf('OLD_KEY', 'Delete').click()
  await expect.element(page.getByText('OLD_KEY')).not.toBeInTheDocument()
  await expect.element(value).toHaveValue('typed by hand')
  await buttonOf('MAP_KEY', 'Edit').click()
  await expect.element(value.first()).toHaveValue('typed by hand')
})

test('secrets that could not be loaded are asked for again', async () => {
  await show(['MAIL_KEY'], 2)
  const retry = page.getByRole('alert').getByRole('button', { name: 'Retry' })
  await retry.click()
  await retry.click()
  await expect.element(buttonOf('MAIL_KEY', 'Edit')).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('a name is sent in capitals, each letter once, also when it was composed', async () => {
  const operations = await show([])
  await page.getByRole('button', { name: 'Add secret' }).click()
  for (const text of ['k', 'ke', 'key']) {
    const selection = { selectionStart: text.length, selectionEnd: text.length }
    await cdp().send('Input.imeSetComposition', { text, ...selection })
  }
  await cdp().send('Input.insertText', { text: 'key' })
  await userEvent.keyboard('{Home}my_')
  await page.getByLabelText('Secret value').fill('typed by hand')
  await page.getByRole('button', { name: 'Save' }).click()
  const input = { name: 'MY_KEY', value: 'typed by hand' }
  await expect.poll(() => operations).toContainEqual({ op: 'create', input })
})
