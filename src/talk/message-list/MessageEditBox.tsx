import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { IconWarning } from '@/foundation/widgets/icons'
import { autoGrowTextarea } from '../composer/writing-field'

const { onFocus, onBlur } = keyboardFocusProps<HTMLTextAreaElement>()

const MAX_HEIGHT_PX = 280

interface MessageEditBoxProps {
  messageId: string
  /** What is lost when it is sent. */
  notice: string
  images?: ReactNode
  text: string
  onTextChange: (text: string) => void
  readOnly?: boolean
  /** Before the buttons. */
  children?: ReactNode
  cancelText: string
  onCancel: () => void
  sendText: string
  canSend?: boolean
  onSend: () => void
}

/** In place of a message of the user that is being written anew. */
export function MessageEditBox({
  messageId,
  notice,
  images,
  text,
  onTextChange,
  readOnly,
  children,
  cancelText,
  onCancel,
  sendText,
  canSend = true,
  onSend,
}: MessageEditBoxProps) {
  const { t } = useI18n()
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    const { value = '' } = field.current ?? {}
    field.current?.focus()
    field.current?.setSelectionRange(value.length, value.length)
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the text may need room
  useLayoutEffect(() => {
    if (field.current) autoGrowTextarea(field.current, MAX_HEIGHT_PX)
  }, [text])

  return (
    <form
      className="m-message-edit"
      data-message-id={messageId}
      onSubmit={(event) => {
        event.preventDefault()
        onSend()
      }}
    >
      <p className="m-message-edit-notice">
        <IconWarning />
        {notice}
      </p>
      {images}
      <textarea
        ref={field}
        className="m-message-edit-text"
        aria-label={t('chat.message.edit_regenerate')}
        value={text}
        readOnly={readOnly}
        onChange={({ target }) => onTextChange(target.value)}
        onFocus={onFocus}
        onBlur={onBlur}
      />
      <div className="m-message-edit-actions">
        {children}
        <button type="button" className="m-button is-small" onClick={onCancel}>
          {cancelText}
        </button>
        <button type="submit" className="m-button is-small is-primary" disabled={!canSend}>
          {sendText}
        </button>
      </div>
    </form>
  )
}
