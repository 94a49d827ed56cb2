import { useEffect, useRef, useState } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import type { SentWords } from '@/client/cloud-turn/failed-sends'
import { alertUser, ask } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { notifyKeyboardFocus } from '@/foundation/layout/keyboard-focus'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { KeptWords } from '@/talk/composer/kept-words'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { type MessageEdit, openChatId, shownChat } from '../state/chat-screen-state'
import { startTurn } from '../turns/start-turn'
import { placeAfter, type SendGate } from './use-send-gate'

/** An earlier message of the user is written anew, and the chat runs again from there. */
export interface MessageEditing {
  startEdit: (message: ChatMessage) => void
  changeEdit: (changes: Partial<MessageEdit>) => void
  cancelEdit: () => void
  submitEditMessage: () => Promise<void>
  /** What was sent is still being looked at. */
  isSubmitting: boolean
}

/** The message and what follows it: all that an edit removes. What could not be sent stays. */
export const removedByEdit = (messages: readonly ChatMessage[], messageId: string) =>
  messages
    .slice(messages.findIndex(({ id }) => id === messageId))
    .filter(({ clientDelivery }) => clientDelivery !== 'failed')

type SentEdit = MessageEdit & Required<Pick<MessageEdit, 'sent'>>

export function useMessageEditing(
  core: ChatScreenCore,
  composer: Composer,
  keptWords: KeptWords,
  gate: SendGate,
): MessageEditing {
  const { t } = useI18n()
  const { client, store } = core
  const [isSubmitting, setSubmitting] = useState(false)
  const isPreparing = useRef(false)
  const isOnScreen = useRef(false)

  function closeEdit(): void {
    store.set({ edit: null })
    notifyKeyboardFocus(false)
  }

  function cancelEdit(): void {
    const sent = store.get().edit?.sent
    closeEdit()
    if (sent) keptWords.forget(sent.words)
  }

  /** Ends an edit that can't go on. What the server has not got goes on in the composer. */
  function letGo({ sessionId, text, images, sent }: MessageEdit): void {
    closeEdit()
    const isThere = ({ id, role, content }: ChatMessage) =>
      role === 'user' && !sent?.knownIds.has(id) && content.trim() === text.trim()
    if (sent && client.getSessionSync(sessionId)?.messages.some(isThere)) {
      keptWords.forget(sent.words)
      return
    }
    // Who is still in the chat writes on.
    if (openChatId(store.get()) === sessionId) composer.store.set({ mode: 'edit' })
    keptWords.giveBack(text, images, sent?.words)
  }

  /** Others may remove the message that is being edited, and the user may go elsewhere. */
  const keepEdit = useLatest(() => {
    const state = store.get()
    const { edit } = state
    const shown = shownChat(state)
    if (!edit) return
    if (openChatId(state) === edit.sessionId) {
      if (shown && !shown.messages.some(({ id }) => id === edit.messageId)) letGo(edit)
    } else if (edit.sent) letGo(edit)
    else closeEdit()
  })

  useEffect(() => {
    isOnScreen.current = true
    const stop = store.subscribe(() => keepEdit.current())
    return () => {
      isOnScreen.current = false
      stop()
      const { edit } = store.get()
      store.set({ edit: null })
      if (edit?.sent) keptWords.giveBack(edit.text, edit.images, edit.sent.words)
    }
  }, [keepEdit, keptWords, store])

  /** The chat as the server has it now; null when that can't be told. */
  async function loadChat(edit: MessageEdit): Promise<SessionDetail | null> {
    const { sessionId } = edit
    if (client.isCloudChatSession(sessionId)) {
      const outcome = await client.refreshCloudSession(sessionId)
      if (outcome === 'gone') letGo(edit)
      if (outcome !== 'ok') return null
    }
    const chat = client.getSessionSync(sessionId)
    if (chat) core.takeOver(chat)
    return chat
  }

  /**
   * All that may refuse an edit, before anything changes. Others may write while the question stands:
   * it comes again for each message that it hadn't counted.
   */
  async function prepare(): Promise<SentEdit | null> {
    const counted = new Set<string>()
    let passed: MessageEdit | null = null
    for (;;) {
      const { edit } = store.get()
      const text = edit?.text.trim() ?? ''
      if (!edit || (!text && edit.images.length === 0)) return null
      if (edit !== passed && !(await gate.lets({ ...edit, text }))) return null
      passed = edit

      const chat = await loadChat(edit)
      // On a slow line this takes its time: the user may have written on, or given it up.
      if (store.get().edit !== edit) continue
      if (!chat) {
        await alertUser(t('network.offline_banner'))
        return null
      }
      if (client.isSessionTurnActive(chat.id)) {
        await alertUser(t('mobile.chat.busy'))
        return null
      }
      const removed = removedByEdit(chat.messages, edit.messageId)
      if (removed.some(({ id }) => !counted.has(id))) {
        if (!(await confirmRewind(removed.length))) return null
        for (const { id } of removed) counted.add(id)
        continue
      }

      const index = chat.messages.findIndex(({ id }) => id === edit.messageId)
      const place = placeAfter({ id: chat.id, messages: chat.messages.slice(0, index) })
      const sentAt = new Date().toISOString()
      const words: SentWords = { text, sentAt, ...place, editedId: edit.messageId }
      await keptWords.send(words, composer.store.get().draft)
      const knownIds = new Set(chat.messages.map(({ id }) => id))
      if (store.get().edit === edit) return { ...edit, text, sent: { words, knownIds } }
      keptWords.forget(words)
    }
  }

  function confirmRewind(count: number): Promise<boolean> {
    return ask(
      count > 1 ? t('mobile.edit.rewind_confirm_many', { count }) : t('mobile.edit.rewind_confirm'),
    )
  }

  async function send(edit: SentEdit): Promise<void> {
    const { sessionId, messageId, text, images, sent } = edit
    cancelEdit()
    const message = {
      sessionId,
      content: text,
      ...(images.length > 0 && { images }),
      ...composer.modelForSend(edit),
    }
    /** The form opens again where the user can see it; whether its message is gone shows then. */
    const takeBack = () => {
      const state = store.get()
      const isFree = isOnScreen.current && !state.edit && openChatId(state) === sessionId
      if (isFree) {
        store.set({ edit })
        // The list had gone on to its end.
        core.messageRequests.notify(messageId)
      }
      return isFree
    }
    const leaving = { action: 'submitEditMessage', words: sent.words, images, takeBack } as const
    await gate.seeOff(leaving, () =>
      startTurn(core, sessionId, async () => {
        if (client.isCloudChatSession(sessionId)) {
          return client.sendChat(message, { rewindFromMessageId: messageId })
        }
        await client.truncateSessionLocal(sessionId, messageId)
        return client.sendChat(message)
      }),
    )
  }

  async function submitEditMessage(): Promise<void> {
    if (isPreparing.current) return
    isPreparing.current = true
    setSubmitting(true)
    const edit = await prepare().finally(() => {
      isPreparing.current = false
      setSubmitting(false)
    })
    if (edit) await send(edit)
  }

  return {
    startEdit({ id: messageId, content: text, images = [] }) {
      const { selectedId: sessionId, edit: before } = store.get()
      const { modelId, isModelPicked } = composer.store.get()
      if (!sessionId) return
      if (before?.sent) letGo(before)
      store.set({
        edit: { sessionId, messageId, text, images: [...images], modelId, isModelPicked },
      })
    },

    changeEdit: (changes) => store.set(({ edit }) => ({ edit: edit && { ...edit, ...changes } })),
    cancelEdit,
    submitEditMessage,
    isSubmitting,
  }
}
