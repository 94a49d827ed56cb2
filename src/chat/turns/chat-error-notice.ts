import { useLayoutEffect, useMemo } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import { findLastStreamError } from '@/engine/reply/reply-continuation'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { withEntry, withoutEntry } from '@/foundation/values/entries'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { type ChatScreenState, shownChat } from '../state/chat-screen-state'
import { chatErrorText } from './chat-error-text'

interface ChatFailure {
  messageId: string
  error: string
  code?: string
  turnOutcome?: string
}

type Source =
  | 'stream-error'
  | 'continue-failed'
  | 'clearChatError'
  | 'hydrate-streamError'
  | 'hydrate-no-streamError'

/** The notice of a chat whose last reply failed. */
export interface ChatErrors {
  showChatError: (sessionId: string, source: Source, failure: ChatFailure) => void
  clearChatError: (sessionId: string) => void
}

export function useChatErrors({ store }: ChatScreenCore): ChatErrors {
  const t = useLatest(useI18n().t)
  const errors = useMemo(
    () => createChatErrors(store, (...failure) => chatErrorText(t.current, ...failure)),
    [store, t],
  )
  useLayoutEffect(() => followStoredFailures(store, errors), [errors, store])
  return errors
}

interface ChatErrorNotices extends ChatErrors {
  /** The messages tell of no failure any more. */
  forgetChatError: (sessionId: string) => void
}

function createChatErrors(
  store: ChatScreenCore['store'],
  textOf: (error: string, code?: string) => string,
): ChatErrorNotices {
  function traceChatError(
    action: 'set' | 'clear' | 'hydrate-set',
    sessionId: string,
    source: Source,
    { messageId, error = '', code, turnOutcome }: Partial<ChatFailure>,
  ): void {
    console.warn('[ChatError]', {
      action,
      sessionId: sessionId.slice(0, 8),
      selectedId: store.get().selectedId?.slice(0, 8) ?? null,
      source,
      messageId: messageId?.slice(0, 8),
      turnOutcome: turnOutcome ?? null,
      code: code ?? null,
      errorLen: error.length,
      preview: error.replace(/\s+/g, ' ').slice(0, 160),
    })
  }

  function clear(sessionId: string, source: Source): void {
    const { chatErrorBySession } = store.get()
    const notice = chatErrorBySession[sessionId]
    if (!notice) return
    store.set({ chatErrorBySession: withoutEntry(chatErrorBySession, sessionId) })
    traceChatError('clear', sessionId, source, { messageId: notice.messageId })
  }

  return {
    showChatError(sessionId, source, failure) {
      const { chatErrorBySession } = store.get()
      const { messageId, code } = failure
      const error = textOf(failure.error, code)
      const notice = chatErrorBySession[sessionId]
      if (notice?.messageId === messageId && notice.error === error) return
      const notices = withEntry(chatErrorBySession, sessionId, { messageId, error })
      store.set({ chatErrorBySession: notices })
      const action = source === 'hydrate-streamError' ? 'hydrate-set' : 'set'
      traceChatError(action, sessionId, source, { ...failure, error })
    },
    clearChatError: (sessionId) => clear(sessionId, 'clearChatError'),
    forgetChatError: (sessionId) => clear(sessionId, 'hydrate-no-streamError'),
  }
}

/**
 * A chat's messages tell of its last failure when it is opened, and again only when that failure is
 * another: a notice that was dismissed must not come back with the next poll. Returns how to stop.
 */
function followStoredFailures(
  store: ChatScreenCore['store'],
  errors: ChatErrorNotices,
): () => void {
  let known = ''
  const follow = () => {
    const chat = shownChat(store.get())
    const failure = chat && findLastStreamError(chat.messages)
    const isToldAlready = chat && !failure && isNoticeOfFailedReply(chat, store.get())
    const told = chat ? JSON.stringify([chat.id, failure, isToldAlready]) : ''
    if (told === known) return
    known = told
    if (!chat || isToldAlready) return
    if (failure) errors.showChatError(chat.id, 'hydrate-streamError', failure)
    else errors.forgetChatError(chat.id)
  }
  follow()
  return store.subscribe(follow)
}

/** The server's copy of a failed reply says that it failed, but no longer why. */
function isNoticeOfFailedReply(
  { id, messages }: SessionDetail,
  { chatErrorBySession }: ChatScreenState,
): boolean {
  const failedId = chatErrorBySession[id]?.messageId
  const lastQuestion = messages.findLastIndex((message) => message.role === 'user')
  return messages
    .slice(lastQuestion + 1)
    .some((reply) => reply.id === failedId && reply.turnOutcome === 'error')
}
