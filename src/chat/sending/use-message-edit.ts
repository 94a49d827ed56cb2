import { useEffect, useRef } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import { CloudChatCancelledError } from '@/client/cloud-turn/sending'
import type { RunningTurn } from '@/client/turns/running-turns'
import { repliesToEarlier } from '@/engine/free-chat/reply-debt'
import { askWhenSeen } from '@/foundation/ask'
import { untilAborted } from '@/foundation/async/until-aborted'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { notifyKeyboardFocus } from '@/foundation/layout/keyboard-focus'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { givenIn } from '@/foundation/records/message-reader'
import type { KeptWords } from '@/talk/composer/kept-words'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatScreenCore } from '../state/chat-screen-core'
import {
  isEditingMessage,
  type MessageEdit,
  openChatId,
  shownChat,
} from '../state/chat-screen-state'
import { startTurn } from '../turns/start-turn'
import { placeAfter, type SendGate } from './use-send-gate'

/**
 * An earlier message of the user is written anew, and the chat runs again from there.
 *
 * "Send" makes the edit a thing of its own, which goes its way wherever the user goes meanwhile. It
 * ends in the chat, or back in sight: in its form, else in the composer. Until the user has agreed to
 * what it removes, its form stays open, for "Cancel"; then "Stop" takes it back. Who says no has not
 * sent it.
 */
export interface MessageEditing {
  startEdit: (message: ChatMessage) => void
  changeEdit: (changes: Partial<MessageEdit>) => void
  /** Gives up the words, too. */
  cancelEdit: () => void
  /** Closes the form. What has been sent from it is not given up with it. */
  leaveEdit: () => void
  submitEditMessage: () => Promise<void>
}

/**
 * The message and what follows it: all that an edit removes. What could not be sent stays, and in chats on
 * this device so do replies to earlier messages.
 */
export function removedByEdit(
  { messages, cloudChat }: Pick<SessionDetail, 'messages' | 'cloudChat'>,
  messageId: string,
): ChatMessage[] {
  const kept = cloudChat ? [] : repliesToEarlier(messages, messageId)
  return messages
    .slice(messages.findIndex(({ id }) => id === messageId))
    .filter((message) => message.clientDelivery !== 'failed' && !kept.includes(message))
}

type SentEdit = MessageEdit & Required<Pick<MessageEdit, 'sent'>>

export function useMessageEditing(
  core: ChatScreenCore,
  composer: Composer,
  keptWords: KeptWords,
  gate: SendGate,
): MessageEditing {
  const { t } = useI18n()
  const { client, store } = core
  const isOnScreen = useRef(false)

  function closeForm(): void {
    store.set({ edit: null })
    notifyKeyboardFocus(false)
  }

  /** What the server has not got goes on in the composer. */
  function goOnInComposer({ sessionId, text, images, sent }: MessageEdit): void {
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

  function leaveEdit(): void {
    const { edit } = store.get()
    if (!edit) return
    closeForm()
    if (edit.sent && !edit.isLocked) goOnInComposer(edit)
  }

  /** Others may remove the message that is being edited, and the user may go elsewhere. */
  const keepEdit = useLatest(() => {
    const state = store.get()
    const { edit } = state
    if (!edit) return
    if (openChatId(state) !== edit.sessionId) leaveEdit()
    else if (!edit.isLocked && shownChat(state) && !isEditingMessage(state)) {
      closeForm()
      goOnInComposer(edit)
    }
  })

  const leave = useLatest(leaveEdit)
  useEffect(() => {
    isOnScreen.current = true
    const stop = store.subscribe(() => keepEdit.current())
    return () => {
      isOnScreen.current = false
      stop()
      leave.current()
    }
  }, [keepEdit, leave, store])

  /** What the edit removes, as the server has the chat now. Fails where it can't go on. */
  async function findRemoved({ sessionId, messageId, text, images, sent }: SentEdit) {
    let failure: unknown
    if (client.isCloudChatSession(sessionId)) {
      const outcome = await client.refreshCloudSession(sessionId, (error) => {
        failure = error
      })
      if (outcome === 'gone') keptWords.giveBack(text, images, sent.words)
      else if (outcome !== 'ok') failure ??= new Error(t('network.offline_banner'))
    }
    const chat = client.getSessionSync(sessionId)
    if (!chat || !keptWords.holds(sent.words)) throw new CloudChatCancelledError()
    if (failure) throw failure
    core.takeOver(chat)
    if (client.isSessionTurnActive(sessionId)) throw new Error(t('mobile.chat.busy'))
    if (!chat.messages.some(({ id }) => id === messageId)) throw new CloudChatCancelledError()
    return removedByEdit(chat, messageId)
  }

  /** Says whether there was something to ask: others may have written while the question stood. */
  async function askToRemove(removed: ChatMessage[], agreed: Set<string>, edit: SentEdit) {
    if (removed.every(({ id }) => agreed.has(id))) return false
    const count = removed.length
    const question =
      count > 1 ? t('mobile.edit.rewind_confirm_many', { count }) : t('mobile.edit.rewind_confirm')
    if (!(await askWhenSeen(question))) throw unsend(edit)
    for (const { id } of removed) agreed.add(id)
    return true
  }

  async function deliver(edit: SentEdit, whenKept: Promise<void>): Promise<void> {
    const { sessionId, messageId, text: content, images, sent } = edit
    const before = client.getSessionSync(sessionId)?.messages.find(({ id }) => id === messageId)
    const given = givenIn({ ...before, content, images })
    // Now, for the user may look at another chat later.
    const message = { sessionId, ...given, ...composer.modelForSend(edit.modelId) }
    if (!(await gate.lets(edit))) throw unsend(edit)
    const agreed = new Set<string>()
    await askToRemove(await findRemoved(edit), agreed, edit)

    if (store.get().edit?.sent === sent) closeForm()
    const turn: RunningTurn = { phase: 'preparing' }
    const replace = async () => {
      const stop = new AbortController()
      const stopListening = store.subscribe(() => {
        if (store.get().askedTurns[sessionId] !== turn) stop.abort(new CloudChatCancelledError())
      })
      // "Stop" doesn't wait for a slow line.
      const look = () => untilAborted(findRemoved(edit), stop.signal)
      try {
        await whenKept
        while (await askToRemove(await look(), agreed, edit));
      } finally {
        stopListening()
      }
      if (client.isCloudChatSession(sessionId)) {
        return client.sendChat(message, { rewindFromMessageId: messageId })
      }
      await client.truncateSessionLocal(sessionId, messageId)
      return client.sendChat(message)
    }
    await startTurn(core, sessionId, replace, turn)
  }

  /** Into its form where the user can see that, else into the composer. */
  function takeBack({ isLocked, ...edit }: SentEdit): void {
    const { sessionId, messageId, sent } = edit
    // It was given up, or is back already.
    if (!keptWords.holds(sent.words)) return
    const state = store.get()
    const isFree = !state.edit || state.edit.sent === sent
    if (!isFree || !isOnScreen.current || openChatId(state) !== sessionId) {
      goOnInComposer(edit)
      return
    }
    // Whether its message is gone shows then.
    store.set({ edit })
    // The list had gone on to its end.
    if (!state.edit) core.messageRequests.notify(messageId)
  }

  /** The user doesn't want it sent after all: its form is an ordinary one again. */
  function unsend(edit: SentEdit): CloudChatCancelledError {
    takeBack(edit)
    const { edit: form } = store.get()
    if (form?.sent === edit.sent) {
      store.set({ edit: { ...form, sent: undefined } })
      keptWords.forget(edit.sent.words)
    }
    return new CloudChatCancelledError()
  }

  async function submitEditMessage(): Promise<void> {
    const { edit: form } = store.get()
    const chat = form && client.getSessionSync(form.sessionId)
    const text = form?.text.trim() ?? ''
    if (!chat || form.isLocked || (!text && form.images.length === 0)) return
    const { messageId, images } = form
    const ids = chat.messages.map(({ id }) => id)
    const place = placeAfter({ ...chat, messages: chat.messages.slice(0, ids.indexOf(messageId)) })
    const words = { text, sentAt: new Date().toISOString(), ...place, editedId: messageId }
    const edit = { ...form, text, isLocked: true, sent: { words, knownIds: new Set(ids) } }
    const whenKept = keptWords.send(words, composer.store.get().draft)
    if (form.sent) keptWords.forget(form.sent.words)
    store.set({ edit })
    const leaving = { action: 'submitEditMessage', words, images } as const
    const back = () => takeBack(edit)
    await gate.seeOff({ ...leaving, takeBack: back }, () => deliver(edit, whenKept))
  }

  return {
    startEdit({ id: messageId, content: text, images = [] }) {
      const { selectedId: sessionId, edit: before } = store.get()
      const { modelId } = composer.store.get()
      // Its question is about to come, and would seem to be about the new form.
      if (!sessionId || before?.isLocked) return
      leaveEdit()
      store.set({ edit: { sessionId, messageId, text, images: [...images], modelId } })
    },

    changeEdit: (changes) =>
      store.set(({ edit }) => ({ edit: edit?.isLocked ? edit : edit && { ...edit, ...changes } })),
    cancelEdit() {
      const { edit } = store.get()
      closeForm()
      if (edit?.sent) keptWords.forget(edit.sent.words)
    },
    leaveEdit,
    submitEditMessage,
  }
}
