import { useEffect, useLayoutEffect, useRef } from 'react'
import { ask } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { IconWarning } from '@/foundation/widgets/icons'
import { autoGrowTextarea } from '@/talk/composer/writing-field'
import { COMPUTER_TEXTS, rewindNotice, rewindQuestion } from '../computer-texts'
import type { ComputerChat } from '../screen/computer-chat'

const { onFocus, onBlur } = keyboardFocusProps<HTMLTextAreaElement>()

const MAX_HEIGHT_PX = 280

interface RewindEditBoxProps {
  chat: ComputerChat
  edit: { messageId: string; text: string }
  /** How many messages go: this one and all after it. */
  count: number
}

/** In place of a message that is being written anew. */
export function RewindEditBox({ chat, edit, count }: RewindEditBoxProps) {
  const { t } = useI18n()
  const { store } = chat.core
  const field = useRef<HTMLTextAreaElement>(null)
  const cancel = () => store.set({ edit: null })
  useBackHandler(cancel)
  useEffect(() => {
    const { value = '' } = field.current ?? {}
    field.current?.focus()
    field.current?.setSelectionRange(value.length, value.length)
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the text may need room
  useLayoutEffect(() => {
    if (field.current) autoGrowTextarea(field.current, MAX_HEIGHT_PX)
  }, [edit.text])

  async function send(): Promise<void> {
    const { messageId, text } = edit
    if (!text.trim() || !(await ask(rewindQuestion(count)))) return
    await chat.sending.submitComputerTurn({ content: text, rewindFromMessageId: messageId })
  }

  return (
    <form
      className="m-message-edit"
      data-message-id={edit.messageId}
      onSubmit={(event) => {
        event.preventDefault()
        void send()
      }}
    >
      <p className="m-message-edit-notice">
        <IconWarning />
        {rewindNotice(count)}
      </p>
      <textarea
        ref={field}
        className="m-message-edit-text"
        aria-label={t('chat.message.edit_regenerate')}
        value={edit.text}
        onChange={({ target }) => store.set({ edit: { ...edit, text: target.value } })}
        onFocus={onFocus}
        onBlur={onBlur}
      />
      <div className="m-message-edit-actions">
        <button type="button" className="m-button is-small" onClick={cancel}>
          {COMPUTER_TEXTS.cancel}
        </button>
        <button type="submit" className="m-button is-small is-primary">
          {COMPUTER_TEXTS.send}
        </button>
      </div>
    </form>
  )
}
