import {
  asBoolean,
  asPlainObject,
  asText,
  finiteNumber,
  isRecord,
  oneOf,
} from '../values/json-values'
import {
  asIs,
  listOf,
  nonEmptyText,
  onlyTrue,
  orNull,
  type Read,
  recordReader,
} from '../values/record-reader'
import type {
  ChatSession,
  CloudTranscriptCursor,
  CloudTurnRef,
  CompactionRecord,
  FreeChatCut,
  LastWords,
} from './chat-records'
import { type ReceivedMessage, readMessages } from './message-reader'
import { NARRATION_POLICIES, RESPONSE_MODES } from './session-chat-prefs'

const readCut = recordReader<FreeChatCut>(
  { at: nonEmptyText, freeChat: (value) => value === true },
  { afterMessageId: asText },
)

/** What a server's listing, its transcript and a stored file all say of a chat. */
export const sharedChatFields = {
  title: asText,
  createdAt: asText,
  updatedAt: asText,
  llmSessionId: asText,
  modelId: asText,
  modelSelection: asBoolean,
  orbelId: asText,
  lastOrdinal: orNull(finiteNumber),
  lastReadOrdinal: finiteNumber,
  hasUnread: asBoolean,
  freeChatCuts: listOf(readCut),
}

const readTurnRef = recordReader<CloudTurnRef>(
  {
    turnId: nonEmptyText,
    streamId: nonEmptyText,
    assistantMessageId: asText,
    lastSeq: finiteNumber,
  },
  { isStopped: onlyTrue },
)

export function isCloudTranscriptCursor(value: unknown): value is CloudTranscriptCursor {
  return (
    isRecord(value) &&
    Number.isInteger(value.revision) &&
    Number.isInteger(value.firstOrdinal) &&
    typeof value.hasOlder === 'boolean' &&
    value.rowFormat === 2
  )
}

/** A chat of a stored file, with the fields that fit. */
export type StoredChat = Partial<Omit<ChatSession, 'messages'>> & { messages?: ReceivedMessage[] }

export const readStoredChat = recordReader<StoredChat>(
  {},
  {
    ...sharedChatFields,
    id: nonEmptyText,
    messages: readMessages,
    pinnedAt: orNull(asText),
    archivedAt: orNull(asText),
    workspaceId: nonEmptyText,
    workingDirectory: nonEmptyText,
    cloudChat: asBoolean,
    serverSessionId: asText,
    orbelRole: (value) => oneOf(value, ['home', 'clone', 'group']),
    miniprogTask: onlyTrue,
    channelLane: asText,
    isRewrittenFork: onlyTrue,
    serverUpdatedAt: asText,
    serverHeadMessageId: asText,
    serverRevision: finiteNumber,
    serverLastMessageAt: asText,
    serverMessageCount: finiteNumber,
    lastWords: recordReader<LastWords>({ text: asText, at: asText }, {}),
    cloudTranscript: (value) => (isCloudTranscriptCursor(value) ? value : undefined),
    activeCloudTurn: readTurnRef,
    cloudBannerDismissed: onlyTrue,
    // Kept for whoever looks into the file.
    compactions: listOf(asPlainObject) as Read<unknown> as Read<CompactionRecord[]>,
    cloudContextUsage: asIs,
    groupHub: asIs,
    freeChat: onlyTrue,
    freeChatPairReorder: asBoolean,
    showReplyLinks: asBoolean,
    showProcess: asBoolean,
    responseMode: (value) => oneOf(value, RESPONSE_MODES),
    narrationPolicy: (value) => oneOf(value, NARRATION_POLICIES),
  },
)
