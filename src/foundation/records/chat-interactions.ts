import { asText, finiteNumber, isRecord, oneOf } from '../values/json-values'
import type {
  AskUserRequest,
  ChatInteraction,
  ChatInteractionStatus,
  ChatMessage,
  SecretImport,
} from './chat-records'
import { toEpochMs } from './session-times'

const INTERACTION_STATUSES = ['pending', 'answered', 'cancelled', 'expired'] as const

const STALE_AGE_MS = 7 * 24 * 60 * 60 * 1000

function normalizeSecretImport(value: unknown): SecretImport | undefined {
  if (!isRecord(value)) return undefined
  const name = asText(value.name)
  const disk = oneOf(value.disk, ['workspace', 'vm'])
  const path = asText(value.path)
  const bytes = finiteNumber(value.bytes)
  const digest = asText(value.digest)
  if (!name || !disk || !path || bytes === undefined || !digest) return undefined
  const label = asText(value.label)
  const description = asText(value.description)
  return {
    name,
    disk,
    path,
    bytes,
    digest,
    deleteAfter: value.deleteAfter !== false,
    ...(label !== undefined && { label }),
    ...(description !== undefined && { description }),
    ...(value.replaces === true && { replaces: true }),
  }
}

function normalizeInteraction(entry: unknown): ChatInteraction | undefined {
  if (!isRecord(entry)) return undefined
  const { questions, secret } = entry
  const id = asText(entry.id)
  if (!id || !Array.isArray(questions)) return undefined
  const kind = oneOf(entry.kind, ['secret', 'secret-import']) ?? 'ask'
  const secretImport = kind === 'secret-import' && normalizeSecretImport(entry.secretImport)
  if (kind === 'secret-import' && !secretImport) return undefined
  if (kind === 'secret' && !isRecord(secret)) return undefined
  return {
    ...entry,
    id,
    questions,
    kind,
    status: oneOf(entry.status, INTERACTION_STATUSES) ?? 'pending',
    deferrable: entry.deferrable === true,
    turnId: asText(entry.turnId) ?? '',
    createdAt: asText(entry.createdAt) ?? '',
    ...(secretImport && { secretImport }),
  }
}

/** The valid requests of a server's message; nothing when there are none. Questions stay unchecked. */
export function normalizeChatInteractions(value: unknown): ChatInteraction[] | undefined {
  if (!Array.isArray(value)) return undefined
  const interactions = value.map(normalizeInteraction).filter((entry) => entry !== undefined)
  return interactions.length > 0 ? interactions : undefined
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

/** When the user last said something that reached the agent, in milliseconds; 0 for never. */
export function latestUserMessageTime(messages: readonly ChatMessage[]): number {
  return messages
    .filter(
      (message) =>
        message.role === 'user' &&
        message.clientDelivery !== 'failed' &&
        (!message.origin || message.origin === 'free-chat-insert'),
    )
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
