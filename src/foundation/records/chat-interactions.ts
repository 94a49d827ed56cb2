import { asText, finiteNumber, oneOf } from '../values/json-values'
import { listOf, nonEmptyText, onlyTrue, orElse, recordReader } from '../values/record-reader'
import { readAskAnswer, readAskQuestions } from './ask-user-questions'
import type {
  AskUserRequest,
  ChatInteraction,
  ChatInteractionStatus,
  ChatMessage,
  ChatSession,
  SecretImport,
  SecretRequest,
} from './chat-records'
import { toEpochMs } from './session-times'

const STALE_AGE_MS = 7 * 24 * 60 * 60 * 1000

const readSecretRequest = recordReader<SecretRequest>(
  { name: orElse(asText, '') },
  { label: asText, description: asText, replaces: onlyTrue },
)

const normalizeSecretImport = recordReader<SecretImport>(
  {
    name: nonEmptyText,
    disk: (value) => oneOf(value, ['workspace', 'vm']),
    path: nonEmptyText,
    bytes: finiteNumber,
    digest: nonEmptyText,
    deleteAfter: (value) => value !== false,
  },
  { label: asText, description: asText, replaces: onlyTrue },
)

const readInteraction = recordReader<ChatInteraction>(
  {
    id: nonEmptyText,
    kind: (value) => oneOf(value, ['secret', 'secret-import']) ?? 'ask',
    status: (value) => oneOf(value, ['answered', 'cancelled', 'expired']) ?? 'pending',
    deferrable: (value) => value === true,
    turnId: orElse(asText, ''),
    createdAt: orElse(asText, ''),
    questions: readAskQuestions,
  },
  {
    secret: readSecretRequest,
    secretImport: normalizeSecretImport,
    answers: listOf(readAskAnswer),
    answeredAt: asText,
    answerMessageId: asText,
    messageId: asText,
  },
)

/** The requests of a message that can be answered; nothing when there are none. */
export function normalizeChatInteractions(value: unknown): ChatInteraction[] | undefined {
  const interactions = listOf(readInteraction)(value)?.filter(
    ({ kind, secret, secretImport }) =>
      kind === 'ask' || (kind === 'secret' ? secret : secretImport) !== undefined,
  )
  return interactions?.length ? interactions : undefined
}

/** The status to show: a request that nobody had to wait for expires after a week. */
export function effectiveInteractionStatus(
  interaction: ChatInteraction,
  now = Date.now(),
): ChatInteractionStatus {
  const createdAt = Date.parse(interaction.createdAt)
  const isExpired =
    interaction.status === 'pending' && interaction.deferrable && now - createdAt > STALE_AGE_MS
  return isExpired ? 'expired' : interaction.status
}

/** False for what others put into a user's message, such as an agent's question above the answer. */
export const isWrittenByUser = ({
  role,
  origin,
}: Partial<Pick<ChatMessage, 'role' | 'origin'>>): boolean =>
  role === 'user' && (!origin || origin === 'free-chat-insert')

/** Whether others have written its beginning, which an agent would take for its user's own wishes. */
export const isFork = (chat: Pick<ChatSession, 'isRewrittenFork' | 'messages'>): boolean =>
  chat.isRewrittenFork ?? chat.messages.some(({ origin }) => origin === 'share')

/** The user's own texts. Where they have written anew what others began, much of it may still be the others'. */
export const textsOfUser = (chat: Pick<ChatSession, 'isRewrittenFork' | 'messages'>): string[] =>
  chat.isRewrittenFork ? [] : chat.messages.filter(isWrittenByUser).map(({ content }) => content)

/** When the user last said something that reached the agent, in milliseconds; 0 for never. */
export function latestUserMessageTime(messages: readonly ChatMessage[]): number {
  return messages
    .filter((message) => isWrittenByUser(message) && message.clientDelivery !== 'failed')
    .reduce((latest, message) => Math.max(latest, toEpochMs(message.createdAt)), 0)
}

/** Whether the user went on writing instead of answering. `time` is that of their last message. */
export function isAskSupersededBy(interaction: ChatInteraction, time: number): boolean {
  return (
    interaction.kind === 'ask' &&
    interaction.status === 'pending' &&
    interaction.deferrable &&
    time > Date.parse(interaction.createdAt)
  )
}

/** Whether a question is on show with one of the messages, and the user has not written past it. */
export function hasOpenQuestion(messages: readonly ChatMessage[], now = Date.now()): boolean {
  const open = messages
    .flatMap(({ interactions = [] }) => interactions)
    .filter(
      (interaction) =>
        interaction.kind === 'ask' &&
        interaction.deferrable &&
        effectiveInteractionStatus(interaction, now) === 'pending',
    )
  if (open.length === 0) return false
  const writtenAt = latestUserMessageTime(messages)
  return open.some((interaction) => !isAskSupersededBy(interaction, writtenAt))
}

/** The card for questions that a cloud turn does not wait for; null when it does wait. */
export function toDeferredAskInteraction(
  request: Partial<AskUserRequest>,
  turnId: string,
): ChatInteraction | null {
  const { id, messageId, questions, deferrable, handoff } = request
  if (!id || !messageId || !questions?.length || !deferrable || handoff) return null
  return {
    id,
    kind: 'ask',
    turnId,
    questions,
    deferrable: true,
    status: 'pending',
    createdAt: request.createdAt || new Date().toISOString(),
  }
}

/** A new list with the interaction in the place of the one with its id, else at the end. */
export function upsertInteraction(
  interactions: readonly ChatInteraction[] | undefined,
  interaction: ChatInteraction,
): ChatInteraction[] {
  const list = interactions ?? []
  return list.some((entry) => entry.id === interaction.id)
    ? list.map((entry) => (entry.id === interaction.id ? interaction : entry))
    : [...list, interaction]
}
