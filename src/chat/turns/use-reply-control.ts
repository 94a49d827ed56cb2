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
  openTurn,
  shownChat,
} from '../state/chat-screen-state'
import type { ChatErrors } from './chat-error-notice'
import { startTurn } from './start-turn'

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
  const isStreaming = openTurn(state) !== undefined
  // A cloud reply that failed or was stopped is answered by a new message instead.
  return chat.cloudChat
    ? findCutOffReply(chat.messages, isStreaming)
    : findContinuableReply(chat.messages, isStreaming)
}

export function useReplyControl(core: ChatScreenCore, errors: ChatErrors): ReplyControl {
  const { t } = useI18n()
  const { client, store } = core

  function showContinueFailure(sessionId: string, messageId: string, failure: unknown): void {
    // Cloud chats go on with a message of their own, which tells itself what became of it.
    if (failure instanceof CloudChatCancelledError) return
    if (failure instanceof CloudChatSendFailedError) return
    const error =
      (failure instanceof Error && failure.message) || 'Could not continue this response.'
    errors.showChatError(sessionId, 'continue-failed', { messageId, error })
  }

  async function continueReply(): Promise<void> {
    const sessionId = store.get().selectedId
    const reply = continuableReply(store.get())
    if (!sessionId || !reply) return
    errors.clearChatError(sessionId)
    const start = () => client.continueChat({ sessionId, assistantMessageId: reply.id })
    try {
      await startTurn(core, sessionId, start, { phase: 'continuing' })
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
      const { selectedId: sessionId } = store.get()
      core.markAsked(sessionId ?? NEW_CHAT_ID, null)
      if (sessionId) {
        await client.stopChat({ sessionId, reason: 'stopped' }).catch(() => undefined)
      }
    },
  }
}
