import { useI18n } from '@/foundation/i18n/I18nProvider'
import { modelLabel } from '@/foundation/models/model-choice'
import type { ModelEntry } from '@/foundation/models/model-entries'
import { ToolImageGallery } from '@/talk/images/ChatImageThumb'
import { MessageEditBox } from '@/talk/message-list/MessageEditBox'
import type { MessageEditing } from '../sending/use-message-edit'
import type { MessageEdit } from '../state/chat-screen-state'

interface MessageEditFormProps {
  edit: MessageEdit
  editing: MessageEditing
  /** How many messages come after it; they go with it. */
  laterCount: number
  /** Empty where the user may not choose. */
  models: ModelEntry[]
}

/** A message with its pictures, and the model that is to answer it now. */
export function MessageEditForm({ edit, editing, laterCount, models }: MessageEditFormProps) {
  const { t } = useI18n()
  return (
    <MessageEditBox
      messageId={edit.messageId}
      notice={
        laterCount > 0
          ? t('mobile.edit.rewind_notice_many', { count: laterCount })
          : t('mobile.edit.rewind_notice')
      }
      images={edit.images.length > 0 && <ToolImageGallery images={edit.images} />}
      text={edit.text}
      onTextChange={(text) => editing.changeEdit({ text })}
      readOnly={edit.isLocked}
      cancelText={t('common.cancel')}
      onCancel={editing.cancelEdit}
      sendText={t('chat.send')}
      canSend={!edit.isLocked}
      onSend={() => void editing.submitEditMessage()}
    >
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
    </MessageEditBox>
  )
}
