import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import {
  answerChatInteraction,
  type ChatInteractionOutcome,
  postAskUserDefer,
} from '@/api/chat/cloud-turns'
import {
  postSecretImport,
  SECRET_ERROR_CODES,
  type SecretAnswerOutcome,
  type SecretImportOutcome,
  submitSecretRequest,
} from '@/api/secrets/secret-answers'
import type { SecretImportTrust } from '@/api/secrets/secret-records'
import type { SecretsResult } from '@/api/secrets/secrets-request'
import { ASK_USER_ERROR_CODES } from '@/foundation/records/ask-user-questions'
import { toDeferredAskInteraction, upsertInteraction } from '@/foundation/records/chat-interactions'
import type {
  AskUserAnswer,
  AskUserRequest,
  ChatInteraction,
  ChatMessage,
} from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { keepAndShow } from '../sessions/keep-and-show'

interface InteractionTarget {
  sessionId: string
  messageId: string
  interactionId: string
}

type InteractionAnswer =
  ChatInteractionOutcome | { ok: false; status: number; code?: string; error: string }

/** Answers to what cloud agents ask. All reject in local chats. */
export interface ChatInteractionMembers {
  /** A refusal by the server is a result, not an error. */
  respondToChatInteraction(
    input: InteractionTarget & { answers?: AskUserAnswer[]; cancelled?: boolean },
  ): Promise<InteractionAnswer>
  /** Lets the running reply go on without the answer that it waits for. */
  deferCloudAskUser(sessionId: string): Promise<void>
  saveSecretRequest(
    input: InteractionTarget & { value: string },
  ): Promise<SecretsResult<SecretAnswerOutcome>>
  confirmSecretImport(
    input: InteractionTarget & { trust?: SecretImportTrust },
  ): Promise<SecretsResult<SecretImportOutcome>>
  /** False when the message is not there to hold it. */
  _attachCloudInteraction(
    sessionId: string,
    messageId: string,
    interaction: ChatInteraction,
  ): boolean
  /** Shows the question of a running turn: at its message when the turn does not wait for it. */
  _adoptCloudAskUser(sessionId: string, turnId: string, question: Partial<AskUserRequest>): void
}

export function chatInteractionMembers(
  client: Pick<
    MobileClient,
    | 'askUserStore'
    | 'pollCloudSession'
    | '_attachCloudInteraction'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_refreshCloudSession'
    | '_requireCloudSessionRemote'
    | '_sessions'
    | '_toSessionDetail'
  >,
): ChatInteractionMembers {
  const findMessage = (sessionId: string, messageId: string): ChatMessage | undefined =>
    client._sessions.get(sessionId)?.messages.find(({ id }) => id === messageId)

  function changeInteraction(target: InteractionTarget, changes: Partial<ChatInteraction>): void {
    const message = findMessage(target.sessionId, target.messageId)
    const interaction = message?.interactions?.find(({ id }) => id === target.interactionId)
    if (!message || !interaction) return
    message.interactions = upsertInteraction(message.interactions, { ...interaction, ...changes })
  }

  function show(sessionId: string): void {
    const session = client._sessions.get(sessionId)
    if (session) keepAndShow(client, session)
  }

  const pollSoon = (sessionId: string) =>
    void client.pollCloudSession(sessionId).catch(() => undefined)

  /** Somebody answered elsewhere: the server's state says what. */
  const refreshSoon = (sessionId: string) => void client._refreshCloudSession(sessionId)

  async function answerSecret<Outcome>(
    target: InteractionTarget,
    result: SecretsResult<Outcome>,
    codes: { expired: string; outdated: string[] },
  ): Promise<SecretsResult<Outcome>> {
    const { sessionId } = target
    if (result.ok) {
      changeInteraction(target, { status: 'answered', answeredAt: new Date().toISOString() })
      show(sessionId)
      pollSoon(sessionId)
    } else if (result.code === codes.expired) {
      changeInteraction(target, { status: 'expired' })
      show(sessionId)
    } else if (result.code && codes.outdated.includes(result.code)) {
      refreshSoon(sessionId)
    }
    return result
  }

  function noteAnswer(
    target: InteractionTarget,
    { cancelled, answers }: { cancelled?: boolean; answers: AskUserAnswer[] },
    { answerMessageId }: ChatInteractionOutcome,
  ): void {
    if (cancelled) changeInteraction(target, { status: 'cancelled' })
    else {
      const answeredAt = new Date().toISOString()
      changeInteraction(target, { status: 'answered', answers, answeredAt, answerMessageId })
    }
  }

  return {
    async respondToChatInteraction({ answers = [], cancelled, ...target }) {
      const { sessionId, interactionId } = target
      const { auth, serverSessionId } = client._requireCloudSessionRemote(sessionId)
      const settle = () => {
        client.askUserStore.clearCloudRequest(interactionId)
        show(sessionId)
      }
      try {
        const response = { cancelled, answers }
        const outcome = await answerChatInteraction(auth, serverSessionId, interactionId, response)
        const isLateAnswer = outcome.mode === 'deferred' && outcome.status === 'answered'
        noteAnswer(target, response, isLateAnswer ? outcome : {})
        settle()
        if (isLateAnswer) pollSoon(sessionId)
        return { ...outcome, ok: true }
      } catch (error) {
        if (!(error instanceof CloudChatApiError)) throw error
        const { status, code, message } = error
        if (code === ASK_USER_ERROR_CODES.EXPIRED) changeInteraction(target, { status: 'expired' })
        settle()
        if (code === ASK_USER_ERROR_CODES.ALREADY_RESOLVED) refreshSoon(sessionId)
        return { ok: false, status, code, error: message }
      }
    },

    async deferCloudAskUser(sessionId) {
      const { auth, serverSessionId } = client._requireCloudSessionRemote(sessionId)
      await postAskUserDefer(auth, serverSessionId)
    },

    async saveSecretRequest({ value, ...target }) {
      const { auth } = client._requireCloudSessionRemote(target.sessionId)
      return answerSecret(target, await submitSecretRequest(auth, target.interactionId, value), {
        expired: SECRET_ERROR_CODES.REQUEST_EXPIRED,
        outdated: [SECRET_ERROR_CODES.REQUEST_RESOLVED],
      })
    },

    async confirmSecretImport({ trust, ...target }) {
      const { auth } = client._requireCloudSessionRemote(target.sessionId)
      return answerSecret(target, await postSecretImport(auth, target.interactionId, trust), {
        expired: SECRET_ERROR_CODES.IMPORT_EXPIRED,
        outdated: [SECRET_ERROR_CODES.IMPORT_RESOLVED, SECRET_ERROR_CODES.IMPORT_CHANGED],
      })
    },

    _attachCloudInteraction(sessionId, messageId, interaction) {
      const message = findMessage(sessionId, messageId)
      if (!message) return false
      const known = message.interactions?.find(({ id }) => id === interaction.id)
      if (known && known.status !== 'pending') return true
      message.interactions = upsertInteraction(message.interactions, interaction)
      show(sessionId)
      return true
    },

    _adoptCloudAskUser(sessionId, turnId, question) {
      const { id, questions, messageId } = question
      if (!id || !questions?.length) return
      const interaction = toDeferredAskInteraction(question, turnId)
      const isAttached =
        interaction &&
        messageId &&
        client._attachCloudInteraction(sessionId, messageId, interaction)
      if (isAttached) return
      const createdAt = question.createdAt || new Date().toISOString()
      client.askUserStore.adoptCloudRequest(
        { ...question, id, questions, sessionId, createdAt },
        turnId,
      )
    },
  }
}
