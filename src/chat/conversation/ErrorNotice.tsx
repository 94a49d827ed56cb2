/*
 * Shows why a reply failed, with a close button and, when onContinue is given, the whole notice
 * acting as a button. Technical error text is folded away under a general sentence, while other
 * text is shown as it is.
 */
import type { KeyboardEvent, MouseEvent } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconClose, IconWarning } from '@/foundation/widgets/icons'
import { isTechnicalErrorText } from './technical-error-text'

interface ErrorNoticeProps {
  error: string
  onDismiss: () => void
  /** Given when the reply can be written on; the notice is then a button for it. */
  onContinue?: () => void
}

/** Why the last reply failed, and what the user can do. */
export function ErrorNotice({ error, onDismiss, onContinue }: ErrorNoticeProps) {
  const { t } = useI18n()
  const isTechnical = isTechnicalErrorText(error)
  // Without onContinue this is undefined, and spreading it adds no role, focus stop or handlers to
  // the notice.
  const asButton = onContinue && {
    role: 'button',
    tabIndex: 0,
    // Clicks on the close button and on the details bubble up to here; without the check,
    // dismissing the notice would also continue the reply.
    onClick: ({ target }: MouseEvent) => {
      if (!isOwnControl(target)) onContinue()
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (isOwnControl(event.target) || !['Enter', ' '].includes(event.key)) return
      // Space would otherwise scroll the page as well.
      event.preventDefault()
      onContinue()
    },
  }
  return (
    <div className="m-chat-error" {...asButton}>
      <IconWarning size={18} />
      <div className="m-chat-error-texts" role="alert">
        <p className="m-chat-error-title">{t('chat.error.title')}</p>
        <p>{isTechnical ? t('mobile.chat.error_generic') : error}</p>
        {isTechnical && (
          <details>
            <summary>{t('mobile.chat.error_details')}</summary>
            <pre>{error}</pre>
          </details>
        )}
        <p className="m-chat-error-hint">{t('chat.error.retry_hint')}</p>
        {onContinue && <p className="m-chat-error-continue">{t('chat.error.tap_to_continue')}</p>}
      </div>
      <button
        type="button"
        className="m-icon-button"
        aria-label={t('common.close')}
        onClick={onDismiss}
      >
        <IconClose size={18} />
      </button>
    </div>
  )
}

/**
 * closest starts at the target itself and goes up, so a click on the icon within the close button
 * counts too. The notice does not match: it is a div that only has the role of a button.
 */
const isOwnControl = (target: EventTarget) =>
  target instanceof Element && target.closest('button, details') !== null
