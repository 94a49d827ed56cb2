import { useCallback } from 'react'
import { useOptionalI18n } from '../i18n/I18nProvider'
import { inWords } from '../network/failure-text'
import { errorText } from './error-text'
import { useLatest } from './use-latest'

/** Tells why something failed: the error's own text, or the user's language for a bare status. */
export function useReason(): (error: unknown) => string {
  const i18n = useLatest(useOptionalI18n())
  return useCallback(
    (error) => {
      const text = errorText(error)
      return i18n.current ? inWords(i18n.current.t, text) : text
    },
    [i18n],
  )
}
