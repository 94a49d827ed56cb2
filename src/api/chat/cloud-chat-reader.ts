import { readAskRequest } from '@/foundation/records/ask-user-questions'
import { sharedChatFields } from '@/foundation/records/chat-reader'
import { readMessages } from '@/foundation/records/message-reader'
import {
  asBoolean,
  asText,
  finiteNumber,
  isRecord,
  nonEmptyTrimmed,
  oneOf,
} from '@/foundation/values/json-values'
import {
  asIs,
  idText,
  listOf,
  nonEmptyText,
  onlyTrue,
  orElse,
  orNull,
  type Read,
  recordReader,
  timeText,
} from '@/foundation/values/record-reader'
import type {
  CloudActiveTurn,
  CloudAgentActivity,
  CloudBackgroundLane,
  CloudJob,
  CloudMessagesPage,
  CloudSessionChanges,
  CloudSessionDetail,
  CloudSessionStatus,
  CloudSessionSummary,
  CloudTranscriptWindow,
  TranscriptChanges,
  TranscriptReset,
} from './cloud-chat-records'

const summaryFields = {
  ...sharedChatFields,
  status: (value: unknown) => oneOf(value, ['active', 'archived']),
  lastMessageAt: asText,
  lastMessageId: asText,
  messageCount: finiteNumber,
  revision: finiteNumber,
  // Null takes a choice back.
  freeChat: asIs,
  freeChatPairReorder: asIs,
  showReplyLinks: asIs,
  showProcess: asIs,
  responseMode: asIs,
  narrationPolicy: asIs,
}

export const readSessionSummary = recordReader<CloudSessionSummary>(
  { id: nonEmptyText },
  summaryFields,
)

const readJob = recordReader<CloudJob>(
  { id: idText, status: orElse(asText, '') },
  {
    kind: asText,
    summary: asText,
    pendingControl: (value) => oneOf(value, ['pause', 'cancel']),
    progress: recordReader<NonNullable<CloudJob['progress']>>(
      { round: finiteNumber, maxRounds: finiteNumber },
      { segment: finiteNumber, step: asText },
    ),
    controlActor: (value) => oneOf(value, ['agent', 'user']),
    controlReason: asText,
    errorLabel: asText,
    reviewPacks: listOf(asText),
    totalRounds: finiteNumber,
    stopReason: asText,
    canResume: asBoolean,
    resultMessageId: asText,
    createdAt: timeText,
    startedAt: timeText,
    finishedAt: timeText,
  },
)

const readActivity = recordReader<CloudAgentActivity>(
  {},
  {
    state: asText,
    foregroundTurn: asIs,
    backgroundJobs: listOf(readJob),
    backgroundLanes: listOf(
      recordReader<CloudBackgroundLane>({ kind: nonEmptyText }, { title: asText }),
    ),
    recentJobs: listOf(readJob),
  },
)

const readActiveTurn = recordReader<CloudActiveTurn>(
  {
    turnId: nonEmptyText,
    assistantMessageId: orElse(asText, ''),
    lastEventSeq: orElse(finiteNumber, 0),
  },
  { pendingAskUser: readAskRequest },
)

const currentFields = { activeTurn: orNull(readActiveTurn), agentActivity: readActivity }

export const readSessionStatus = recordReader<CloudSessionStatus>(
  { revision: finiteNumber },
  currentFields,
)

const readWindow = recordReader<CloudTranscriptWindow>(
  { firstOrdinal: finiteNumber, hasOlder: (value) => value === true },
  {},
)

export const readSessionDetail = recordReader<CloudSessionDetail>(
  { id: nonEmptyTrimmed, messages: readMessages },
  { ...summaryFields, ...currentFields, window: readWindow },
)

export const readMessagesPage = recordReader<CloudMessagesPage>(
  { messages: readMessages, window: readWindow, revision: finiteNumber },
  {},
)

const newsFields = {
  ...currentFields,
  messageCount: finiteNumber,
  lastMessageId: asText,
  lastOrdinal: orNull(finiteNumber),
}

const readReset = recordReader<TranscriptReset>(
  {
    reset: onlyTrue,
    revision: finiteNumber,
    session: readSessionSummary,
    messages: readMessages,
    window: readWindow,
  },
  newsFields,
)

/** Of a removed message some servers send a record, others just the id. */
const readRemoved: Read<{ id: string }> = (value) => {
  const id = nonEmptyText(isRecord(value) ? value.id : value)
  return id ? { id } : undefined
}

const readChanges = recordReader<TranscriptChanges>(
  {
    revision: finiteNumber,
    session: readSessionSummary,
    upserts: readMessages,
    deletes: listOf(readRemoved),
  },
  { ...newsFields, reset: () => undefined },
)

export const readSessionChanges: Read<CloudSessionChanges> = (value) =>
  isRecord(value) && value.reset ? readReset(value) : readChanges(value)
