import { useEffect, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { modelLabel } from '@/foundation/models/model-choice'
import type { ModelEntry } from '@/foundation/models/model-entries'
import { IconWarning } from '@/foundation/widgets/icons'
import { autoGrowTextarea } from '@/talk/composer/writing-field'
import { ToolImageGallery } from '@/talk/images/ChatImageThumb'
import type { MessageEditing } from '../sending/use-message-edit'
import type { MessageEdit } from '../state/chat-screen-state'

const { onFocus, onBlur } = keyboardFocusProps<HTMLTextAreaElement>()

const MAX_HEIGHT_PX = 280

interface MessageEditFormProps {
  edit: MessageEdit
  editing: MessageEditing
  /** How many messages come after it; they go with it. */
  laterCount: number
  /** Empty where the user may not choose. */
  models: ModelEntry[]
}

/** In place of a message of the user that is being written anew. */
export function MessageEditForm({ edit, editing, laterCount, models }: MessageEditFormProps) {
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
  }, [edit.text])

  return (
    <form
      className="m-message-edit"
      data-message-id={edit.messageId}
      onSubmit={(event) => {
        event.preventDefault()
        void editing.submitEditMessage()
      }}
    >
      <p className="m-message-edit-notice">
        <IconWarning />
        {laterCount > 0
          ? t('mobile.edit.rewind_notice_many', { count: laterCount })
          : t('mobile.edit.rewind_notice')}
      </p>
      {edit.images.length > 0 && <ToolImageGallery images={edit.images} />}
      <textarea
        ref={field}
        className="m-message-edit-text"
        aria-label={t('chat.message.edit_regenerate')}
        value={edit.text}
        onChange={({ target }) => editing.changeEdit({ text: target.value })}
        onFocus={onFocus}
        onBlur={onBlur}
      />
      <div className="m-message-edit-actions">
        {models.length > 0 && (
          <select
            className="m-message-edit-model"
            aria-label={t('chat.model_picker')}
            value={edit.modelId}
            onChange={({ target }) => editing.changeEdit({ modelId: target.value })}
          >
            {models.map(({ name }) => (
              <option key={name} value={name}>
                {modelLabel(name)}
              </option>
            ))}
          </select>
        )}
        <button type="button" className="m-button is-small" onClick={editing.cancelEdit}>
          {t('common.cancel')}
        </button>
        <button type="submit" className="m-button is-small is-primary">
          {t('chat.send')}
        </button>
      </div>
    </form>
  )
}
