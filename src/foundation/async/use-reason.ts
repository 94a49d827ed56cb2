import { useCallback } from 'react'
import { useOptionalI18n } from '../i18n/I18nProvider'
import { failureText } from '../network/failure-text'
import { errorText } from './error-text'
import { useLatest } from './use-latest'

/** `failureText` for what may fail long after it was begun: in the language of that moment. */
export function useReason(): (error: unknown) => string {
  const i18n = useLatest(useOptionalI18n())
  return useCallback(
    (error) => (i18n.current ? failureText(i18n.current.t, error) : errorText(error)),
    [i18n],
  )
}
