import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { failReadably } from '../cloud-orbel-error-text'
import { memoryActionLabel } from './memory-card-labels'

/** How a card came to say what it says. */
export function CardHistory({ itemId }: { itemId: string }) {
  const { t } = useI18n()
  const client = useClient()
  const format = useTimeFormat()
  const { data, error } = useLoad(itemId, () =>
    client.listMemoryCardItemEvents(itemId).catch(failReadably(t, 'memory_cards.load_failed')),
  )
  if (error) {
    return (
      <p role="alert" className="m-field-hint is-error">
        {error}
      </p>
    )
  }
  if (!data) return <p className="m-field-hint">{t('orbels.details.loading')}</p>
  if (data.length === 0) return <p className="m-field-hint">{t('memory_cards.history_empty')}</p>
  return (
    <ol className="m-memory-card-history">
      {data.map((event) => (
        <li key={event.id}>
          {memoryActionLabel(t, event)} · {format.dateTime(event.createdAt)}
          {event.after?.content && <q>{event.after.content}</q>}
        </li>
      ))}
    </ol>
  )
}
