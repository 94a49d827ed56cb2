import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconWarning } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'

interface LoadFailureProps {
  error: string
  retrying: boolean
  onRetry: () => void
}

/** Stands in place of what could not be loaded: an empty form there would invite a second set-up. */
export function LoadFailure({ error, retrying, onRetry }: LoadFailureProps) {
  const { t } = useI18n()
  return (
    <div role="alert">
      <Placeholder
        icon={<IconWarning size={24} />}
        action={
          <button type="button" className="m-button" disabled={retrying} onClick={onRetry}>
            {t('orbels.cloud.catalog_retry')}
          </button>
        }
      >
        {error}
      </Placeholder>
    </div>
  )
}
