import { ask } from '@/foundation/ask'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { useStore } from '@/foundation/state/store'
import { ToolImageGallery } from '@/talk/images/ChatImageThumb'
import { MessageEditBox } from '@/talk/message-list/MessageEditBox'
import { COMPUTER_TEXTS, rewindNotice, rewindQuestion } from '../computer-texts'
import { useSentImages } from '../files/use-sent-images'
import type { HarnessSessionView } from '../link/harness-records'
import type { ComputerChat } from '../screen/computer-chat'
import { replaceEdit } from '../screen/computer-core'
import { computerErrorText } from '../session/failure-texts'

interface RewindEditBoxProps {
  chat: ComputerChat
  edit: { messageId: string; text: string }
  /** As the user sees it: this message goes, and all after it. */
  view: Pick<HarnessSessionView, 'messages' | 'messagesRevision'>
  /** Nothing of the user's is on its way: it would be removed unasked. */
  canSend: boolean
}

/** In place of a message that is being written anew. */
export function RewindEditBox({ chat, edit, view, canSend }: RewindEditBoxProps) {
  const { store } = chat.core
  const { messages, messagesRevision } = view
  const index = messages.findIndex(({ id }) => id === edit.messageId)
  const count = messages.length - index
  const images = useSentImages(messages[index]?.images)
  const errorText = useStore(store, (state) => state.errorText)
  const cancel = () => store.set({ edit: null })
  // Words that the computer has refused stay, as with the arrow.
  useBackHandler(() => replaceEdit(chat.core, null))

  async function send(): Promise<void> {
    const { messageId, text } = edit
    if (!text.trim() || !(await ask(rewindQuestion(count)))) return
    await chat.sending.submitComputerTurn({
      content: text,
      rewindFromMessageId: messageId,
      expectedRevision: messagesRevision,
    })
  }

  return (
    <MessageEditBox
      messageId={edit.messageId}
      notice={rewindNotice(count)}
      images={images && <ToolImageGallery images={images} />}
      text={edit.text}
      onTextChange={(text) => store.set({ edit: { ...edit, text } })}
      cancelText={COMPUTER_TEXTS.cancel}
      onCancel={cancel}
      sendText={COMPUTER_TEXTS.send}
      canSend={canSend}
      onSend={() => void send()}
    >
      {errorText && (
        <p role="alert" className="m-rewind-error">
          {computerErrorText(errorText)}
        </p>
      )}
    </MessageEditBox>
  )
}
