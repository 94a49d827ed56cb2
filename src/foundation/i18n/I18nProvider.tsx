import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react'
import { getClient } from '../client-access'
import type { Locale, LocalePreference, LocaleState } from './locale'
import { type Translate, translate } from './translate'

interface I18n {
  locale: LocaleState
  t: Translate
  setLocalePreference: (preference: LocalePreference) => Promise<void>
}

const I18nContext = createContext<I18n | null>(null)

export function useI18n(): I18n {
  const i18n = useContext(I18nContext)
  if (!i18n) throw new Error('useI18n must be used within I18nProvider')
  return i18n
}

/** For what also works where nothing is shown. */
export const useOptionalI18n = (): I18n | null => useContext(I18nContext)

const DOCUMENT_TEXTS: Record<Locale, { lang: string; title: string }> = {
  en: { lang: 'en', title: 'Orbel' },
  zh: { lang: 'zh-CN', title: 'Orbel 奥贝' },
}

interface I18nProviderProps {
  /** Taken once; afterwards the client tells of changes. */
  initialLocale: LocaleState
  children: ReactNode
}

export function I18nProvider({ initialLocale, children }: I18nProviderProps) {
  const [locale, setLocale] = useState(initialLocale)
  const { resolved } = locale

  useEffect(() => {
    try {
      return getClient().onLocaleChanged(setLocale)
    } catch {
      return undefined // Without a client the initial locale stays.
    }
  }, [])

  useEffect(() => {
    document.documentElement.lang = DOCUMENT_TEXTS[resolved].lang
    document.title = DOCUMENT_TEXTS[resolved].title
  }, [resolved])

  const t = useCallback<Translate>(
    (key, variables) => translate(resolved, key, variables),
    [resolved],
  )

  const setLocalePreference = useCallback(async (preference: LocalePreference) => {
    try {
      setLocale(getClient().setLocale(preference))
    } catch {
      // The locale stays as it was; there is nothing the user could do about it.
    }
  }, [])

  const i18n = useMemo(() => ({ locale, t, setLocalePreference }), [locale, t, setLocalePreference])
  return <I18nContext value={i18n}>{children}</I18nContext>
}
