import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import {
  answerChatInteraction,
  type ChatInteractionOutcome,
  postAskUserDefer,
  postMessageReaction,
  postSubagentJobControl,
  postSubagentJobResume,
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
import { upsertInteraction } from '@/foundation/records/chat-interactions'
import type { AskUserAnswer, ChatInteraction, ChatMessage } from '@/foundation/records/chat-records'
import { toggleUserReaction } from '@/foundation/records/message-reactions'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import type { ChatSync } from '../cloud-chat/chat-sync'
import { requireRemote } from '../cloud-chat/remote-chat'
import type { CloudQuestions } from './cloud-questions'

interface InteractionTarget {
  sessionId: string
  messageId: string
  interactionId: string
}

type InteractionAnswer =
  ChatInteractionOutcome | { ok: false; status: number; code?: string; error: string }

type CloudJobAction = 'start' | 'pause' | 'cancel'

/** What the user says to cloud agents beside messages. All reject in local chats. */
export interface ChatInteractionMembers {
  /** Shown at once, and taken back when the server refuses it. */
  reactToChatMessage(input: {
    sessionId: string
    messageId: string
    emoji: string
    on: boolean
  }): Promise<SessionDetail>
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
  /** For the agent's work in the background, as the next one. */
  controlCloudSubagentJob(
    sessionId: string,
    jobId: string,
    action: CloudJobAction,
  ): Promise<unknown>
  resumeCloudSubagentJob(sessionId: string, jobId: string, note?: string): Promise<unknown>
}

interface ChatInteractionParts {
  account: Account
  chats: ChatBook
  details: SessionDetails
  questions: CloudQuestions
  sync: Pick<ChatSync, 'poll' | 'refresh'>
}

export function chatInteractionMembers({
  account,
  chats,
  details,
  questions,
  sync,
}: ChatInteractionParts): ChatInteractionMembers {
  function changeInteraction(target: InteractionTarget, changes: Partial<ChatInteraction>): void {
    const { sessionId, messageId, interactionId } = target
    const message = chats.get(sessionId)?.messages.find(({ id }) => id === messageId)
    const interaction = message?.interactions?.find(({ id }) => id === interactionId)
    if (!message || !interaction) return
    const interactions = upsertInteraction(message.interactions, { ...interaction, ...changes })
    chats.changeMessage(sessionId, messageId, { interactions })
  }

  const pollSoon = (sessionId: string) => void sync.poll(sessionId).catch(() => undefined)

  /** Somebody answered elsewhere: the server's state says what. */
  const refreshSoon = (sessionId: string) => void sync.refresh(sessionId)

  async function answerSecret<Outcome>(
    target: InteractionTarget,
    result: SecretsResult<Outcome>,
    codes: { expired: string; outdated: string[] },
  ): Promise<SecretsResult<Outcome>> {
    const { sessionId } = target
    if (result.ok) {
      changeInteraction(target, { status: 'answered', answeredAt: new Date().toISOString() })
      pollSoon(sessionId)
    } else if (result.code === codes.expired) {
      changeInteraction(target, { status: 'expired' })
    } else if (result.code && codes.outdated.includes(result.code)) {
      refreshSoon(sessionId)
    }
    return result
  }

  function recordAnswer(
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
    async reactToChatMessage({ sessionId, messageId, emoji, on }) {
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      const setReactions = (reactions: ChatMessage['reactions']) => {
        chats.changeMessage(sessionId, messageId, {
          reactions: reactions?.length ? reactions : undefined,
        })
        return details.of(chats.require(sessionId))
      }
      const message = chats.require(sessionId).messages.find(({ id }) => id === messageId)
      const before = message?.reactions
      setReactions(toggleUserReaction(before, emoji, on))
      try {
        return setReactions(await postMessageReaction(auth, serverSessionId, messageId, emoji, on))
      } catch (error) {
        setReactions(before)
        throw error
      }
    },

    async respondToChatInteraction({ answers = [], cancelled, ...target }) {
      const { sessionId, interactionId } = target
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      try {
        const response = { cancelled, answers }
        const outcome = await answerChatInteraction(auth, serverSessionId, interactionId, response)
        const isLateAnswer = outcome.mode === 'deferred' && outcome.status === 'answered'
        recordAnswer(target, response, isLateAnswer ? outcome : {})
        questions.answered(interactionId)
        if (isLateAnswer) pollSoon(sessionId)
        return { ...outcome, ok: true }
      } catch (error) {
        if (!(error instanceof CloudChatApiError)) throw error
        const { status, code, message } = error
        if (code === ASK_USER_ERROR_CODES.EXPIRED) changeInteraction(target, { status: 'expired' })
        questions.answered(interactionId)
        if (code === ASK_USER_ERROR_CODES.ALREADY_RESOLVED) refreshSoon(sessionId)
        return { ok: false, status, code, error: message }
      }
    },

    async deferCloudAskUser(sessionId) {
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      await postAskUserDefer(auth, serverSessionId)
    },

    async saveSecretRequest({ value, ...target }) {
      const { auth } = requireRemote(account, chats, target.sessionId)
      return answerSecret(target, await submitSecretRequest(auth, target.interactionId, value), {
        expired: SECRET_ERROR_CODES.REQUEST_EXPIRED,
        outdated: [SECRET_ERROR_CODES.REQUEST_RESOLVED],
      })
    },

    async confirmSecretImport({ trust, ...target }) {
      const { auth } = requireRemote(account, chats, target.sessionId)
      return answerSecret(target, await postSecretImport(auth, target.interactionId, trust), {
        expired: SECRET_ERROR_CODES.IMPORT_EXPIRED,
        outdated: [SECRET_ERROR_CODES.IMPORT_RESOLVED, SECRET_ERROR_CODES.IMPORT_CHANGED],
      })
    },

    async controlCloudSubagentJob(sessionId, jobId, action) {
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      return postSubagentJobControl(auth, serverSessionId, jobId, action)
    },

    async resumeCloudSubagentJob(sessionId, jobId, note) {
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      return postSubagentJobResume(auth, serverSessionId, jobId, note)
    },
  }
}
