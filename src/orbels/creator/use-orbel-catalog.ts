import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failReadably } from '../cloud-orbel-error-text'

/** After this long without an answer the user may try again; a late answer still counts. */
const PATIENCE_MS = 15_000

/** What the server offers for a new orbel, in the language of the app. */
export function useOrbelCatalog() {
  const { t, locale } = useI18n()
  const client = useClient()
  const { data, error, loading, reload } = useLoad(locale.resolved, () =>
    client.getCloudOrbelCatalog().catch(failReadably(t)),
  )
  const [isLate, setIsLate] = useState(false)
  const [attempt, setAttempt] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt is given its time
  useEffect(() => {
    if (!loading) return
    const timer = setTimeout(() => setIsLate(true), PATIENCE_MS)
    return () => {
      clearTimeout(timer)
      setIsLate(false)
    }
  }, [loading, attempt])

  return {
    catalog: data,
    /** Null while there is hope. */
    failure: isLate ? t('orbels.cloud.catalog_failed') : loading ? null : error,
    retry() {
      setAttempt(attempt + 1)
      void reload()
    },
  }
}
