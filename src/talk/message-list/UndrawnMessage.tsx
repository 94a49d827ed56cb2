import { useI18n } from '@/foundation/i18n/I18nProvider'
import { PlainText } from '@/foundation/markdown/PlainText'
import type { ListedMessage } from './row-window'

export interface WrittenMessage extends ListedMessage {
  role: string
  content: string
}

/** In place of a message that can't be drawn: its words as they were written, unless they are the fault. */
export function UndrawnMessage({ message }: { message: WrittenMessage }) {
  const { t } = useI18n()
  const { id, role, content } = message
  return (
    <article className={`m-message is-${role}`} data-message-id={id}>
      <div className="m-message-content">
        <p className="m-message-undrawn">{t('mobile.chat.message_undrawn')}</p>
        {typeof content === 'string' && (
          <div className={role === 'user' ? 'm-message-bubble' : undefined}>
            <PlainText text={content} />
          </div>
        )}
      </div>
    </article>
  )
}
