import { postFreeChatInsert, postFreeChatInterrupt } from '@/api/chat/cloud-turns'
import {
  classifyFreeChatInterrupt,
  type InterruptDecision,
  normalizeInterruptDecision,
} from '@/engine/free-chat/interrupt-decision'
import { findFreeChatReplyDebt, nextMessageToAnswer } from '@/engine/free-chat/reply-debt'
import { toCloudTurnModelId } from '@/foundation/models/model-choice'
import type { ChatSession, MessageImage } from '@/foundation/records/chat-records'
import { hasArrived } from '../cloud-turn/lost-answer'
import { addMessage } from '../local-turn/new-messages'
import type { MobileClient } from '../mobile-client'
import { requireServerChat } from '../sessions/cloud-chat-access'
import { switchFreeChat } from '../sessions/free-chat-switch'
import { loadSession } from '../sessions/required-session'
import type { SessionDetail } from '../sessions/session-records'
import type { SendChatResult } from './send-records'

/** Gives the server the time to file the message that it is asked about. */
const INTERRUPT_EVAL_DELAY_MS = 400

export interface FreeChatInsert {
  sessionId: string
  content: string
  images?: MessageImage[]
  modelId?: string
  quoteMessageId?: string
}

interface FreeChatRepay {
  sessionId: string
  /** Which messages to answer; without them the oldest that has no answer. */
  replyToMessageIds?: string[]
  /** All that have no answer, in one reply. */
  mergeAllDebt?: boolean
  modelId?: string
  reasoningEffort?: string
}

/** In a free chat the user writes on while a reply runs; what it leaves unanswered is answered later. */
export interface FreeChatMembers {
  insertFreeChatMessage(input: FreeChatInsert): Promise<SessionDetail>
  evaluateFreeChatInterrupt(input: {
    sessionId: string
    newUserMessage: string
  }): Promise<InterruptDecision>
  discardFreeChatInFlight(input: { sessionId: string; streamId?: string }): Promise<SessionDetail>
  repayFreeChat(input: FreeChatRepay): Promise<SendChatResult>
  setSessionFreeChat(sessionId: string, on: boolean): Promise<SessionDetail>
  _isFreeChatEnabled(session: ChatSession): boolean
  /** Switches a chat over to the default; the caller persists it. */
  _ensureFreeChatFlag(session: ChatSession): void
  _scheduleCloudFreeChatInterruptEval(sessionId: string, text: string): void
  /** Answers the oldest message without an answer, when a turn of the chat has just ended well. */
  _maybeRepayFreeChatDebt(sessionId: string): void
}

export function freeChatMembers(
  client: Pick<
    MobileClient,
    | 'isSessionTurnActive'
    | 'sendChat'
    | 'setSessionChatPrefs'
    | 'stopChat'
    | '_getCloudAuth'
    | '_hydrateSessions'
    | '_loadChatSettings'
    | '_localTurnOf'
    | '_notifySessionUpdated'
    | '_pendingFreeChatRepay'
    | '_persistSessions'
    | '_refreshCloudSession'
    | '_sessions'
    | '_toSessionDetail'
    | '_whenPersisted'
  >,
): FreeChatMembers {
  const isEnabled = (session: ChatSession) =>
    Boolean(session.freeChat) || client._loadChatSettings().freeChatDefault

  function ensureFreeChatFlag(session: ChatSession): void {
    if (!session.freeChat && isEnabled(session)) switchFreeChat(session, true)
  }

  async function insertIntoCloudChat(
    session: ChatSession,
    { content, images, quoteMessageId }: FreeChatInsert,
  ): Promise<void> {
    const { auth, serverSessionId } = requireServerChat(client, session)
    const modelId = toCloudTurnModelId(session.modelId)
    const message = { modelId, images, quoteMessageId }
    const text = content.trim()
    const before = session.messages
    try {
      await postFreeChatInsert(auth, serverSessionId, text, message)
      await client._refreshCloudSession(session.id)
    } catch (error) {
      if (!(await hasArrived(client, session, { text, before, error }))) throw error
    }
  }

  async function insertIntoLocalChat(
    session: ChatSession,
    { content, images }: FreeChatInsert,
  ): Promise<void> {
    addMessage(session, { role: 'user', content, ...(images?.length && { images }) })
    client._persistSessions()
    await client._whenPersisted()
  }

  async function repayFreeChat({
    sessionId,
    replyToMessageIds,
    mergeAllDebt,
    modelId,
    reasoningEffort,
  }: FreeChatRepay): Promise<SendChatResult> {
    const session = await loadSession(client, sessionId)
    if (session.cloudChat) throw new Error('Free-chat repay is not available for cloud chats yet.')
    ensureFreeChatFlag(session)
    if (client.isSessionTurnActive(sessionId)) {
      throw new Error('A response is already in progress for this chat.')
    }
    const debt = findFreeChatReplyDebt(session.messages)
    const repayReplyToIds = replyToMessageIds?.length
      ? debt.filter((id) => replyToMessageIds.includes(id))
      : debt.slice(0, mergeAllDebt ? undefined : 1)
    if (repayReplyToIds.length === 0) throw new Error('No free-chat reply debt to repay.')
    return client.sendChat(
      { sessionId, content: '', modelId, reasoningEffort },
      { repayReplyToIds },
    )
  }

  return {
    async insertFreeChatMessage(input) {
      const session = await loadSession(client, input.sessionId)
      ensureFreeChatFlag(session)
      if (!session.freeChat) {
        throw new Error('Free-chat mode is not enabled for this session.')
      }
      if (!input.content.trim() && !input.images?.length) throw new Error('A message is required.')
      if (input.modelId) session.modelId = input.modelId
      if (session.cloudChat) await insertIntoCloudChat(session, input)
      else await insertIntoLocalChat(session, input)
      const detail = client._toSessionDetail(await loadSession(client, session.id))
      client._notifySessionUpdated(detail)
      return detail
    },

    async evaluateFreeChatInterrupt({ sessionId, newUserMessage }) {
      const session = await loadSession(client, sessionId)
      if (session.cloudChat) {
        const { auth, serverSessionId } = requireServerChat(client, session)
        const answer = await postFreeChatInterrupt(auth, serverSessionId, newUserMessage)
        if (answer.interrupted) await client._refreshCloudSession(sessionId)
        return normalizeInterruptDecision(answer.interrupt)
      }
      const reply = session.messages.findLast(
        (message) => message.role === 'assistant' && !message.turnOutcome,
      )
      return classifyFreeChatInterrupt({
        newUserMessage,
        assistantCanonicalContent: reply?.content ?? '',
        hasRunningTool: reply?.toolExecutions?.some((tool) => tool.status === 'running') ?? false,
      })
    },

    async discardFreeChatInFlight({ sessionId }) {
      const session = await loadSession(client, sessionId)
      ensureFreeChatFlag(session)
      if (client._localTurnOf(sessionId)) client._pendingFreeChatRepay.add(sessionId)
      await client.stopChat({ sessionId, reason: 'interrupted' })
      if (session.cloudChat) await client._refreshCloudSession(sessionId)
      return client._toSessionDetail(await loadSession(client, sessionId))
    },

    repayFreeChat,
    setSessionFreeChat: (sessionId, on) => client.setSessionChatPrefs(sessionId, { freeChat: on }),
    _isFreeChatEnabled: isEnabled,
    _ensureFreeChatFlag: ensureFreeChatFlag,

    _scheduleCloudFreeChatInterruptEval(sessionId, text) {
      const session = client._sessions.get(sessionId)
      const auth = client._getCloudAuth()
      const serverSessionId = session?.cloudChat && session.serverSessionId
      if (!session || !auth || !serverSessionId || !isEnabled(session)) return
      setTimeout(() => {
        postFreeChatInterrupt(auth, serverSessionId, text).catch((error) =>
          console.warn('[free-chat] cloud interrupt eval failed:', error),
        )
      }, INTERRUPT_EVAL_DELAY_MS)
    },

    _maybeRepayFreeChatDebt(sessionId) {
      const session = client._sessions.get(sessionId)
      if (!session || session.cloudChat || client.isSessionTurnActive(sessionId)) return
      if (!isEnabled(session)) return
      const wasGivenUp = client._pendingFreeChatRepay.delete(sessionId)
      const next = nextMessageToAnswer(session.messages, { wasGivenUp })
      if (!next) return
      repayFreeChat({ sessionId, replyToMessageIds: [next] }).then(
        // No screen has asked for this reply, so each is told of it before its first word.
        (turn) => client._notifySessionUpdated(turn.session),
        (error) => console.warn('[free-chat] repay failed:', error),
      )
    },
  }
}
