import { readAskQuestions } from '@/foundation/records/ask-user-questions'
import {
  asBoolean,
  asList,
  asText,
  finiteNumber,
  isRecord,
  oneOf,
} from '@/foundation/values/json-values'
import { listOf, nonEmptyText, orElse, recordReader } from '@/foundation/values/record-reader'
import { LINK_TEXTS } from './harness-errors'
import type {
  CatalogPatch,
  HarnessActiveTurn,
  HarnessAskRequest,
  HarnessCatalog,
  HarnessHost,
  HarnessMessage,
  HarnessPermissionRequest,
  HarnessSessionSummary,
  HarnessSessionView,
  HarnessToolExecution,
  HarnessTurnEvent,
} from './harness-records'

/**
 * Programs of any age run on the user's computers. Whatever is odd in their answers is passed over,
 * for one such record must not end the screen that shows all of them.
 */

const recordsWithId = <Entry extends { id: string }>(told: unknown): Entry[] =>
  asList(told).filter((entry): entry is Entry => isRecord(entry) && Boolean(asText(entry.id)))

export const readComputers = (told: unknown): HarnessHost[] =>
  asList(told).filter(
    (host): host is HarnessHost => isRecord(host) && Boolean(asText(host.deviceId)),
  )

const readSummary = (summary: HarnessSessionSummary): HarnessSessionSummary =>
  isRecord(summary.occupancy) ? summary : { ...summary, occupancy: { state: 'idle' } }

export function readCatalog(told: HarnessCatalog): HarnessCatalog {
  const { groupChats } = told
  return {
    ...told,
    models: recordsWithId(told.models),
    sessions: recordsWithId<HarnessSessionSummary>(told.sessions).map(readSummary),
    orbels: recordsWithId(told.orbels),
    ...(groupChats && { groupChats: recordsWithId(groupChats) }),
  }
}

const listWithIds = <Entry extends { id: string }>(told: unknown): Entry[] | undefined =>
  Array.isArray(told) ? recordsWithId<Entry>(told) : undefined

export const readCatalogPatch = recordReader<CatalogPatch>(
  {},
  {
    catalogEpoch: finiteNumber,
    maxConcurrentChatTurns: finiteNumber,
    usedSlots: finiteNumber,
    models: listWithIds,
    removeSessionIds: listOf(asText),
    upsertSessions: listWithIds,
    removeOrbelIds: listOf(asText),
    upsertOrbels: listWithIds,
  },
)

const text = orElse(asText, '')

const readTool = recordReader<HarnessToolExecution>(
  {
    id: text,
    toolName: text,
    status: orElse((value) => oneOf(value, ['running', 'success', 'error']), 'success'),
  },
  { summary: asText, error: asText },
)

/** For a run of a tool that came without an id: by its place among those of its message. */
export const idOfRun = (index: number): string => `run-${index}`

const readTools = (told: unknown): HarnessToolExecution[] | undefined =>
  listOf(readTool)(told)?.map((tool, index) => ({ ...tool, id: tool.id || idOfRun(index) }))

const readOutcome = (value: unknown) =>
  oneOf(value, ['complete', 'interrupted', 'stopped', 'error'])

const readMessage = recordReader<HarnessMessage>(
  {
    id: nonEmptyText,
    role: (value) => oneOf(value, ['user', 'assistant']),
    content: text,
    createdAt: text,
  },
  {
    finishTime: asText,
    modelId: asText,
    consumedCredits: finiteNumber,
    images: listOf(
      recordReader(
        { id: text, ref: nonEmptyText, mimeType: text },
        { fileName: asText, bytes: finiteNumber, caption: asText },
      ),
    ),
    toolExecutions: readTools,
    turnOutcome: readOutcome,
    streamError: asText,
    speakerOrbelId: asText,
  },
)

const readQuestion = recordReader<HarnessAskRequest>(
  { id: nonEmptyText, questions: readAskQuestions },
  {},
)

export const readPermission = recordReader<HarnessPermissionRequest>(
  { id: nonEmptyText, operation: text, path: text, description: text },
  {
    workspaceId: asText,
    isWithinWorkspace: asBoolean,
    network: recordReader({}, { host: asText, port: finiteNumber }),
    exec: recordReader(
      {},
      {
        tool: asText,
        command: asText,
        suggestedPrefix: asText,
        reason: asText,
        justification: asText,
      },
    ),
  },
)

const readActiveTurn = recordReader<HarnessActiveTurn>(
  {
    turnId: text,
    streamId: text,
    assistantMessageId: text,
    lastEventSeq: orElse(finiteNumber, 0),
    status: text,
  },
  { userMessageId: asText, pendingAskUser: readQuestion, pendingPermission: readPermission },
)

const isArtifact = (file: unknown): file is HarnessSessionView['artifacts'][number] =>
  isRecord(file) && Boolean(asText(file.path))

export function readSessionView(told: unknown): HarnessSessionView {
  if (!isRecord(told) || !isRecord(told.session)) throw new Error(LINK_TEXTS.notCompleted)
  const view = told as unknown as HarnessSessionView
  return {
    ...view,
    session: readSummary(view.session),
    messages: listOf(readMessage)(view.messages) ?? [],
    artifacts: asList(view.artifacts).filter(isArtifact),
    activeTurn: readActiveTurn(view.activeTurn) ?? null,
  }
}

export const readTurnEvent = recordReader<HarnessTurnEvent>(
  {
    sessionId: nonEmptyText,
    event: recordReader<HarnessTurnEvent['event']>(
      { type: nonEmptyText },
      {
        messageId: asText,
        seq: finiteNumber,
        delta: asText,
        tool: readTool,
        request: readQuestion,
        turnOutcome: readOutcome,
        error: asText,
      },
    ),
  },
  {},
)
