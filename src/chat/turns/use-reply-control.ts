import { CloudChatCancelledError, CloudChatSendFailedError } from '@/client/cloud-turn/sending'
import { findContinuableReply, findCutOffReply } from '@/engine/reply/reply-continuation'
import { ask } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { ChatScreenCore } from '../state/chat-screen-core'
import {
  type ChatScreenState,
  isReadOnly,
  NEW_CHAT_ID,
  shownChat,
} from '../state/chat-screen-state'
import { endTurn, withEntry, withoutEntry } from '../state/turn-state'
import type { ChatErrors } from './chat-error-notice'
import { followClientTurn, startTurn } from './running-turns'

export interface ReplyControl {
  continueReply: () => Promise<void>
  /** Asks first: the whole notice is a button, easily touched by accident. */
  continueFromErrorNotice: () => Promise<void>
  stopCurrentChat: () => Promise<void>
}

/** The reply of the open chat that stopped short and can be written on. */
export function continuableReply(state: ChatScreenState): ChatMessage | undefined {
  const chat = shownChat(state)
  if (!chat || isReadOnly(chat)) return undefined
  const isStreaming = chat.id in state.streamingBySession
  // A cloud reply that failed or was stopped is answered by a new message instead.
  return chat.cloudChat
    ? findCutOffReply(chat.messages, isStreaming)
    : findContinuableReply(chat.messages, isStreaming)
}

export function useReplyControl(core: ChatScreenCore, errors: ChatErrors): ReplyControl {
  const { t } = useI18n()
  const { client, store } = core

  function showContinueFailure(sessionId: string, messageId: string, failure: unknown): void {
    if (store.get().selectedId === sessionId) store.set({ continueStarting: false })
    // Cloud chats go on with a message of their own, which tells itself what became of it.
    if (failure instanceof CloudChatCancelledError) return
    if (failure instanceof CloudChatSendFailedError) return
    const error =
      (failure instanceof Error && failure.message) || 'Could not continue this response.'
    errors.showChatError(sessionId, 'continue-failed', { messageId, error })
  }

  async function continueReply(): Promise<void> {
    const state = store.get()
    const sessionId = state.selectedId
    const reply = continuableReply(state)
    if (!sessionId || !reply || state.continueStarting) return
    errors.clearChatError(sessionId)
    store.set(({ preparingBySession }) => ({
      continueStarting: true,
      preparingBySession: withEntry(preparingBySession, sessionId, reply.id),
    }))
    try {
      const start = () => client.continueChat({ sessionId, assistantMessageId: reply.id })
      await startTurn(core, sessionId, start, reply.id)
    } catch (error) {
      showContinueFailure(sessionId, reply.id, error)
    }
  }

  return {
    continueReply,

    async continueFromErrorNotice() {
      if (continuableReply(store.get()) && (await ask(t('chat.continue_hint')))) {
        await continueReply()
      }
    },

    async stopCurrentChat() {
      const { selectedId } = store.get()
      if (!selectedId) {
        store.set((turns) => endTurn(turns, NEW_CHAT_ID))
        return
      }
      await client.stopChat({ sessionId: selectedId, reason: 'stopped' }).catch(() => undefined)
      store.set(({ preparingBySession }) => ({
        preparingBySession: withoutEntry(preparingBySession, selectedId),
      }))
      followClientTurn(core, selectedId)
    },
  }
}
