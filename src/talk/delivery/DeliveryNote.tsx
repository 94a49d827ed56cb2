import { useContext } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { DeliveryContext } from './DeliveryContext'

/** In place of a file that is still being written, or that nobody wrote. */
export function DeliveryNote({ status, name }: { status: 'pending' | 'missing'; name: string }) {
  const { t } = useI18n()
  const ctx = useContext(DeliveryContext)
  if (status === 'missing' && !ctx?.areListed) return <span>{name}</span>
  return (
    <span
      className={`m-delivery-note is-${status}`}
      role={status === 'pending' ? 'status' : undefined}
    >
      {t(status === 'pending' ? 'chat.delivery_pending' : 'chat.delivery_missing', { name })}
    </span>
  )
}
