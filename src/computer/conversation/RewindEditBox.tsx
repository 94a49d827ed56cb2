import { ask } from '@/foundation/ask'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { MessageEditBox } from '@/talk/message-list/MessageEditBox'
import { COMPUTER_TEXTS, rewindNotice, rewindQuestion } from '../computer-texts'
import type { ComputerChat } from '../screen/computer-chat'

interface RewindEditBoxProps {
  chat: ComputerChat
  edit: { messageId: string; text: string }
  /** How many messages go: this one and all after it. */
  count: number
}

/** In place of a message that is being written anew. */
export function RewindEditBox({ chat, edit, count }: RewindEditBoxProps) {
  const { store } = chat.core
  const cancel = () => store.set({ edit: null })
  useBackHandler(cancel)

  async function send(): Promise<void> {
    const { messageId, text } = edit
    if (!text.trim() || !(await ask(rewindQuestion(count)))) return
    await chat.sending.submitComputerTurn({ content: text, rewindFromMessageId: messageId })
  }

  return (
    <MessageEditBox
      messageId={edit.messageId}
      notice={rewindNotice(count)}
      text={edit.text}
      onTextChange={(text) => store.set({ edit: { ...edit, text } })}
      cancelText={COMPUTER_TEXTS.cancel}
      onCancel={cancel}
      sendText={COMPUTER_TEXTS.send}
      onSend={() => void send()}
    />
  )
}
