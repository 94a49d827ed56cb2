import { useI18n } from '../i18n/I18nProvider'
import { Placeholder } from './Placeholder'

/** In place of what neither the server nor the device could give. */
export function NetworkError({ onRetry }: { onRetry: () => void }) {
  const { t } = useI18n()
  return (
    <div role="alert">
      <Placeholder
        icon="!"
        title={t('chat.network_error.title')}
        action={
          <button type="button" className="m-button" onClick={onRetry}>
            {t('chat.network_error.retry')}
          </button>
        }
      >
        {t('chat.network_error.body')}
      </Placeholder>
    </div>
  )
}
