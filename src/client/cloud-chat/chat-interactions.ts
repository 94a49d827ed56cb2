import type { SecretAnswerOutcome, SecretImportOutcome } from '@/api/secrets/secret-answers'
import type { SecretImportTrust } from '@/api/secrets/secret-records'
import type { SecretsResult } from '@/api/secrets/secrets-request'
import type { AskUserAnswer, ChatInteraction } from '@/foundation/records/chat-records'
import type { SessionDetail } from '../sessions/session-records'

export interface InteractionTarget {
  sessionId: string
  messageId: string
  interactionId: string
}

export interface InteractionAnswer {
  ok: boolean
  mode?: string
  status?: string | number
  answerMessageId?: string
  code?: string
  error?: string
}

import { notBuilt } from '../not-built'

export interface ChatInteractionMembers {
  respondToChatInteraction(
    input: InteractionTarget & { answers?: AskUserAnswer[]; cancelled?: boolean },
  ): Promise<InteractionAnswer>
  reactToChatMessage(input: {
    sessionId: string
    messageId: string
    emoji: string
    on: boolean
  }): Promise<SessionDetail>
  saveSecretRequest(
    input: InteractionTarget & { value: string },
  ): Promise<SecretsResult<SecretAnswerOutcome>>
  confirmSecretImport(
    input: InteractionTarget & { trust?: SecretImportTrust },
  ): Promise<SecretsResult<SecretImportOutcome>>
  _attachCloudInteraction(
    sessionId: string,
    messageId: string,
    interaction: ChatInteraction,
  ): boolean
  _adoptCloudAskUser(sessionId: string, turnId: string, request: unknown): void
}

export function chatInteractionMembers(): ChatInteractionMembers {
  return notBuilt<ChatInteractionMembers>(
    'respondToChatInteraction',
    'reactToChatMessage',
    'saveSecretRequest',
    'confirmSecretImport',
    '_attachCloudInteraction',
    '_adoptCloudAskUser',
  )
}
