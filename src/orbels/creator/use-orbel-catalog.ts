import { useLayoutEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failReadably } from '../cloud-orbel-error-text'
import { useIsLate } from '../use-is-late'
import { draftFrom } from './creator-form'

/** After this long without an answer the user may try again; a late answer still counts. */
const CREATOR_CATALOG_TIMEOUT_MS = 15_000

/** Fits the new orbel to what the server offers, in the language of the app. */
export function useOrbelCatalog() {
  const { t, locale } = useI18n()
  const { newOrbel, getCloudOrbelCatalog } = useClient()
  const language = locale.resolved
  const { data, error, loading, reload } = useLoad(language, () =>
    getCloudOrbelCatalog().catch(failReadably(t)),
  )
  const [attempt, setAttempt] = useState(0)
  const isLate = useIsLate(loading, CREATOR_CATALOG_TIMEOUT_MS, attempt)

  useLayoutEffect(() => {
    if (!data) return
    newOrbel.store.set(({ draft, isSummoned }) =>
      // What the server was asked for is shown as it was asked for.
      isSummoned ? {} : { draft: draftFrom(data, language, draft) },
    )
  }, [data, language, newOrbel])

  return {
    /** Null while there is hope. */
    failure: isLate ? t('orbels.cloud.catalog_failed') : loading ? null : error,
    retry() {
      setAttempt(attempt + 1)
      void reload()
    },
  }
}
