import {
  asBoolean,
  asPlainObject,
  asText,
  finiteNumber,
  isRecord,
  nonEmptyTrimmed,
  oneOf,
} from '../values/json-values'
import {
  asIs,
  listOf,
  nonEmptyText,
  onlyTrue,
  orElse,
  type Read,
  recordReader,
} from '../values/record-reader'
import { normalizeChatInteractions } from './chat-interactions'
import type {
  ChatMessage,
  GivenMessage,
  MessageImage,
  ToolExecution,
  ToolPathChange,
} from './chat-records'
import { normalizeReactions } from './message-reactions'

/** A message as a server or a stored file has it; only its id is certain. */
export type ReceivedMessage = Partial<ChatMessage> & { id: string; updatedAt?: string }

const readImage = recordReader<MessageImage>(
  { mimeType: orElse(asText, ''), base64: orElse(asText, '') },
  { id: asText, ref: asText, fileName: asText, url: asText, caption: asText },
)

/** Names all that the user can give. */
export type GivenFields = Record<keyof GivenMessage, unknown>

/** What the user gives, out of a record that may hold more, or anything. What is empty is not given. */
export function givenIn({ content, images, quoteMessageId }: Partial<GivenFields>): GivenMessage {
  const readable = listOf(readImage)(images)
  return {
    content: asText(content) ?? '',
    images: readable?.length ? readable : undefined,
    quoteMessageId: nonEmptyTrimmed(quoteMessageId),
  } satisfies GivenFields
}

const readKnownChange = recordReader<ToolPathChange>(
  { path: nonEmptyText },
  {
    isVault: asBoolean,
    previousContent: asText,
    contentAfter: asText,
    diffUnavailable: asBoolean,
  },
)

/** Earlier versions stored an empty text where the server had not said what is in the file now. */
const readPathChange: Read<ToolPathChange> = (value) => {
  const change = readKnownChange(value)
  if (change?.contentAfter !== '' || change.previousContent !== undefined) return change
  const { contentAfter: _, ...known } = change
  return known
}

const readToolStatus = (value: unknown) => oneOf(value, ['running', 'success', 'error'])

const optionalToolFields = {
  preparing: onlyTrue,
  // Some servers give the arguments themselves instead of their JSON text.
  arguments: (value: unknown) => (isRecord(value) ? JSON.stringify(value) : asText(value)),
  summary: asText,
  result: asText,
  error: asText,
  durationMs: finiteNumber,
  images: listOf(readImage),
  links: listOf(asIs),
  structuredPaths: listOf(readPathChange),
}

export const readToolExecution = recordReader<ToolExecution>(
  { id: nonEmptyText, toolName: nonEmptyText, status: readToolStatus },
  optionalToolFields,
)

/** What a message says of its tools is shown, whatever it leaves out. */
const readWrittenTool = recordReader<ToolExecution>(
  {
    id: nonEmptyText,
    toolName: orElse(nonEmptyText, 'tool'),
    status: orElse(readToolStatus, 'success'),
  },
  optionalToolFields,
)

/** A list of records that can't do without ids: whoever lacks one is named after its place. */
const listWithIds =
  <Item>(read: Read<Item>, prefix: string): Read<Item[]> =>
  (value) => {
    if (!Array.isArray(value)) return undefined
    const records = value.filter(isRecord).map((record, index) => {
      const place = finiteNumber(record.ordinal) ?? index
      return read(nonEmptyText(record.id) ? record : { ...record, id: `${prefix}-${place}` })
    })
    return records.filter((record) => record !== undefined)
  }

const readMessage = recordReader<ReceivedMessage>(
  { id: nonEmptyText },
  {
    role: (value) => oneOf(value, ['user', 'assistant']),
    content: asText,
    rawContent: asText,
    images: listOf(readImage),
    createdAt: asText,
    updatedAt: asText,
    toolExecutions: listWithIds(readWrittenTool, 'tool'),
    turnOutcome: (value) => oneOf(value, ['complete', 'interrupted', 'stopped', 'error']),
    finishTime: asText,
    consumedCredits: finiteNumber,
    modelId: asText,
    origin: asText,
    logicalTurnId: asText,
    chunkIndex: finiteNumber,
    ordinal: finiteNumber,
    replyToMessageIds: listOf(asText),
    interactions: normalizeChatInteractions,
    reactions: normalizeReactions,
    quoteMessageId: asText,
    clientDelivery: (value) => oneOf(value, ['sending', 'failed']),
    streamError: asText,
    streamErrorCode: asText,
    latency: asPlainObject,
    turnContext: asIs,
    toolCalls: listOf(asIs),
    silentToolFailure: asBoolean,
  },
)

/** Nothing when there is no list. */
export const readMessages = listWithIds(readMessage, 'message')
