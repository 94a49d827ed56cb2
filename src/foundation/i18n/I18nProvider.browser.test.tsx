import { beforeEach, expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { type AppearanceClient, setClient } from '../client-access'
import { I18nProvider, useI18n } from './I18nProvider'
import type { LocaleState } from './locale'

const english: LocaleState = { preference: 'en', resolved: 'en' }
const chinese: LocaleState = { preference: 'zh', resolved: 'zh' }

let listeners: Set<(locale: LocaleState) => void>
let refuseChange: boolean

beforeEach(() => {
  listeners = new Set()
  refuseChange = false
  const client: Partial<AppearanceClient> = {
    setLocale(preference) {
      if (refuseChange) throw new Error('storage is full')
      return preference === 'zh' ? chinese : english
    },
    onLocaleChanged(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  setClient(client as AppearanceClient)
})

function LanguageButton() {
  const { t, locale, setLocalePreference } = useI18n()
  const other = locale.resolved === 'zh' ? 'en' : 'zh'
  return (
    <button type="button" onClick={() => setLocalePreference(other)}>
      {t('nav.vault')}
    </button>
  )
}

const renderButton = () =>
  render(
    <I18nProvider initialLocale={english}>
      <LanguageButton />
    </I18nProvider>,
  )

it('changes texts and document language with the preference', async () => {
  const { getByRole } = await renderButton()
  await expect.element(getByRole('button')).toHaveTextContent('Notes')
  expect(document.documentElement.lang).toBe('en')

  await getByRole('button').click()
  await expect.element(getByRole('button')).toHaveTextContent('笔记')
  expect(document.documentElement.lang).toBe('zh-CN')

  refuseChange = true
  await getByRole('button').click()
  await expect.element(getByRole('button')).toHaveTextContent('笔记')
})

it('follows the client until it goes away', async () => {
  const { getByRole, unmount } = await renderButton()
  for (const tell of listeners) tell(chinese)
  await expect.element(getByRole('button')).toHaveTextContent('笔记')
  await unmount()
  expect(listeners.size).toBe(0)
})

it('says what is wrong outside a provider', async () => {
  await expect(render(<LanguageButton />)).rejects.toThrow(
    'useI18n must be used within I18nProvider',
  )
})
