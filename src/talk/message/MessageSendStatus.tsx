import { useEffect, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'

/** Most messages are taken sooner; only a slow one shows that it is on its way. */
const SLOW_MS = 600

interface MessageSendStatusProps {
  status?: 'sending' | 'failed'
  onResend?: () => void
  onDelete?: () => void
}

/** Whether a message of the user has reached the server. */
export function MessageSendStatus({ status, onResend, onDelete }: MessageSendStatusProps) {
  const { t } = useI18n()
  if (status === 'sending') return <SlowSending />
  if (status !== 'failed') return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: no fields to group, but a state and what to do
    <div className="m-send-failed" role="group" aria-label={t('chat.send_failed')}>
      <span className="m-send-failed-mark" aria-hidden="true">
        !
      </span>
      <span>{t('chat.send_failed')}</span>
      <button type="button" disabled={!onResend} onClick={onResend}>
        {t('chat.resend')}
      </button>
      <button type="button" disabled={!onDelete} onClick={onDelete}>
        {t('chat.action.delete')}
      </button>
    </div>
  )
}

function SlowSending() {
  const [isSlow, setIsSlow] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsSlow(true), SLOW_MS)
    return () => clearTimeout(timer)
  }, [])
  return isSlow && <span className="m-sending" aria-hidden="true" />
}
