import type { SentWords } from '@/client/cloud-turn/failed-sends'
import { alertUser, ask } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { notifyKeyboardFocus } from '@/foundation/layout/keyboard-focus'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { KeptWords } from '@/talk/composer/kept-words'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { type MessageEdit, shownChat } from '../state/chat-screen-state'
import { startTurn } from '../turns/start-turn'
import { placeAfter, type SendGate } from './use-send-gate'

/** An earlier message of the user is written anew, and the chat runs again from there. */
export interface MessageEditing {
  startEdit: (message: ChatMessage) => void
  changeEdit: (changes: Partial<MessageEdit>) => void
  cancelEdit: () => void
  submitEditMessage: () => Promise<void>
}

export function useMessageEditing(
  core: ChatScreenCore,
  composer: Composer,
  keptWords: KeptWords,
  gate: SendGate,
): MessageEditing {
  const { t } = useI18n()
  const { client, store } = core

  function cancelEdit(): void {
    store.set({ edit: null })
    notifyKeyboardFocus(false)
  }

  function confirmRewind(count: number): Promise<boolean> {
    return ask(
      count > 1 ? t('mobile.edit.rewind_confirm_many', { count }) : t('mobile.edit.rewind_confirm'),
    )
  }

  async function submitEditMessage(): Promise<void> {
    const { edit } = store.get()
    const chat = shownChat(store.get())
    if (!edit || !chat) return
    const { messageId, images, modelId } = edit
    const text = edit.text.trim()
    const index = chat.messages.findIndex(({ id, role }) => id === messageId && role === 'user')
    if (index < 0 || (!text && images.length === 0)) return
    // Without a place in the chat, for the user may not confirm it.
    const words: SentWords = { text, sentAt: new Date().toISOString() }
    const keep = () => keptWords.send(words, composer.store.get().draft)
    if (!(await gate.lets({ text, images, modelId, keep }))) return
    // On a slow line the gate takes its time: the user may have written on, or given it up.
    if (store.get().edit !== edit) {
      keptWords.forget(words)
      return submitEditMessage()
    }
    const isConfirmed = await confirmRewind(chat.messages.length - index)
    // Before anything is cut off: a message sent meanwhile may have begun another reply.
    const isBusy = client.isSessionTurnActive(chat.id)
    if (!isConfirmed || isBusy) {
      keptWords.forget(words)
      if (isConfirmed) await alertUser(t('mobile.chat.busy'))
      return
    }

    cancelEdit()
    const message = {
      sessionId: chat.id,
      content: text,
      ...(images.length > 0 && { images }),
      ...composer.modelForSend(edit),
    }
    const place = placeAfter({ id: chat.id, messages: chat.messages.slice(0, index) })
    await gate.seeOff({ action: 'submitEditMessage', words, images }, () =>
      startTurn(core, chat.id, async () => {
        await keptWords.moveTo(words, place)
        if (chat.cloudChat) return client.sendChat(message, { rewindFromMessageId: messageId })
        await client.truncateSessionLocal(chat.id, messageId)
        return client.sendChat(message)
      }),
    )
  }

  return {
    startEdit({ id, content, images = [] }) {
      const { modelId, isModelPicked } = composer.store.get()
      const model = { modelId, isModelPicked }
      store.set({ edit: { messageId: id, text: content, images: [...images], ...model } })
    },

    changeEdit: (changes) => store.set(({ edit }) => ({ edit: edit && { ...edit, ...changes } })),
    cancelEdit,
    submitEditMessage,
  }
}
