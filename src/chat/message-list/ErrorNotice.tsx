import { useI18n } from '@/foundation/i18n/I18nProvider'
import { scrolledByKeys } from '@/foundation/layout/keys-scroll'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose, IconWarning } from '@/foundation/widgets/icons'
import { isTechnicalErrorText } from './technical-error-text'

interface ErrorNoticeProps {
  error: string
  onDismiss: () => void
  /** Given when the reply can be written on; a press anywhere on the notice then does it. */
  onContinue?: () => void
}

/** Why the last reply failed, and what the user can do. */
export function ErrorNotice({ error, onDismiss, onContinue }: ErrorNoticeProps) {
  const { t } = useI18n()
  const isTechnical = isTechnicalErrorText(error)
  return (
    <div className="m-chat-error">
      <IconWarning size={18} />
      <div className="m-chat-error-texts" role="alert">
        <p className="m-chat-error-title">{t('chat.error.title')}</p>
        <p>{isTechnical ? t('mobile.chat.error_generic') : error}</p>
        {isTechnical && (
          <details>
            <summary>{t('mobile.chat.error_details')}</summary>
            <pre ref={scrolledByKeys}>{error}</pre>
          </details>
        )}
        <p className="m-chat-error-hint">{t('chat.error.retry_hint')}</p>
        {onContinue && (
          <button type="button" className="m-chat-error-continue" onClick={onContinue}>
            {t('chat.error.tap_to_continue')}
          </button>
        )}
      </div>
      <IconButton label={t('common.close')} onClick={onDismiss}>
        <IconClose size={18} />
      </IconButton>
    </div>
  )
}
