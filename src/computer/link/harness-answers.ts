/*
 * Turns untyped answers into typed records, with one reader for each kind and larger readers built
 * from smaller ones. A reader takes required fields first and optional ones second: without a
 * required field the record reads as undefined, while an optional field that can't be read is left
 * out. Wrapping a required field in orElse gives it a default, so it no longer costs the record.
 * The read functions give undefined on failure, and the expect functions throw instead, for
 * callers that can't go on without an answer.
 */
import { readAskQuestions } from '@/foundation/records/ask-user-questions'
import { asBoolean, asText, finiteNumber, isRecord, oneOf } from '@/foundation/values/json-values'
import { listOf, nonEmptyText, orElse, recordReader } from '@/foundation/values/record-reader'
import { HarnessRequestError, LINK_TEXTS } from './harness-errors'
import type {
  CatalogPatch,
  HarnessActiveTurn,
  HarnessArtifact,
  HarnessAskRequest,
  HarnessCatalog,
  HarnessGroupChat,
  HarnessHost,
  HarnessMessage,
  HarnessModel,
  HarnessOrbel,
  HarnessPermissionRequest,
  HarnessSessionSummary,
  HarnessSessionView,
  HarnessSubmitResult,
  HarnessToolExecution,
  HarnessTurnEvent,
  ToldSessionView,
} from './harness-records'

/**
 * Programs of any age run on the user's computers. Whatever is odd in their answers is passed over,
 * for one such record must not end the screen that shows all of them.
 */

const text = orElse(asText, '')
const number = orElse(finiteNumber, 0)

/**
 * A computer without an id is dropped, since nothing could be bound. One that doesn't clearly say
 * it is online counts as offline.
 */
export const readComputer = recordReader<HarnessHost>(
  {
    deviceId: nonEmptyText,
    deviceName: orElse(nonEmptyText, LINK_TEXTS.unnamedComputer),
    online: orElse(asBoolean, false),
    usedSlots: number,
  },
  { access: recordReader({}, { passwordRequired: asBoolean }) },
)

const readModel = recordReader<HarnessModel>(
  { id: nonEmptyText, name: text },
  {
    modelId: asText,
    supportsVision: asBoolean,
    reasoningEfforts: listOf(nonEmptyText),
    defaultReasoningEffort: asText,
    multiplier: finiteNumber,
  },
)

/**
 * Taken when the occupancy or its state can't be read, so an unclear session shows as free.
 */
const IDLE: HarnessSessionSummary['occupancy'] = { state: 'idle' }

const readSummary = recordReader<HarnessSessionSummary>(
  {
    id: nonEmptyText,
    title: text,
    revision: number,
    occupancy: orElse(
      recordReader<typeof IDLE>(
        { state: (value) => oneOf(value, ['idle', 'running']) },
        { turnId: asText, holderKind: asText },
      ),
      IDLE,
    ),
  },
  {
    isPinned: asBoolean,
    updatedAt: asText,
    lastMessageAt: asText,
    messageCount: finiteNumber,
    modelId: asText,
    cloudChat: asBoolean,
    isHome: asBoolean,
    orbelId: asText,
    // An unknown role is left out, and the session itself stays in the list.
    orbelRole: (value) => oneOf(value, ['clone', 'group']),
    cloneStatus: asText,
    groupHub: asBoolean,
    groupId: asText,
    freeChat: asBoolean,
    freeChatPairReorder: asBoolean,
    showProcess: asBoolean,
    responseMode: (value) => oneOf(value, ['default', 'detailed', 'high-responsiveness']),
  },
)

const readOrbel = recordReader<HarnessOrbel>(
  { id: nonEmptyText, name: text, avatarId: text, homeSessionId: text },
  { updatedAt: asText, activity: (value) => oneOf(value, ['nap', 'dreaming']) },
)

/**
 * Keeps the names that are non-empty text and drops the other entries one by one: { a: 'Ann', b: 7
 * } gives { a: 'Ann' }. A value that is no record gives no names.
 */
const readNames = (told: unknown): Record<string, string> => {
  const isName = (entry: [string, unknown]): entry is [string, string] => Boolean(asText(entry[1]))
  return Object.fromEntries(Object.entries(isRecord(told) ? told : {}).filter(isName))
}

const readGroupChat = recordReader<HarnessGroupChat>(
  {
    id: nonEmptyText,
    title: text,
    hubSessionId: text,
    memberOrbelIds: orElse(listOf(asText), []),
    status: text,
  },
  {
    hostOrbelId: asText,
    memberNames: readNames,
    iconParts: listOf(asText),
    hasCustomIcon: asBoolean,
    // The revision may be a number or text. The number is tried first with ??, so a revision of 0
    // is kept.
    iconRev: (value) => finiteNumber(value) ?? asText(value),
    iconDataUrl: asText,
    updatedAt: asText,
    lastMessageAt: asText,
    hasActivity: asBoolean,
  },
)

/**
 * The id of the computer is the one thing a catalog can't do without, because queued turns are
 * sent only while it matches the bound computer. Each list falls back to empty, and the turn limit
 * to 1, as 0 would mean that no turn can run.
 */
export const readCatalog = recordReader<HarnessCatalog>(
  {
    hostDeviceId: nonEmptyText,
    catalogEpoch: number,
    maxConcurrentChatTurns: orElse(finiteNumber, 1),
    usedSlots: number,
    models: orElse(listOf(readModel), []),
    sessions: orElse(listOf(readSummary), []),
    orbels: orElse(listOf(readOrbel), []),
  },
  { defaultMainModelId: asText, groupChats: listOf(readGroupChat) },
)

/**
 * Has no required field and no defaults on purpose of merging: applyCatalogPatch keeps the earlier
 * value for what is absent, so a default of 0 or an empty list here would overwrite good data. Any
 * record, even an empty one, therefore reads as a patch.
 */
export const readCatalogPatch = recordReader<CatalogPatch>(
  {},
  {
    catalogEpoch: finiteNumber,
    maxConcurrentChatTurns: finiteNumber,
    usedSlots: finiteNumber,
    models: listOf(readModel),
    removeSessionIds: listOf(asText),
    upsertSessions: listOf(readSummary),
    removeOrbelIds: listOf(asText),
    upsertOrbels: listOf(readOrbel),
  },
)

/**
 * A run with an unknown status counts as a success, so it doesn't look as if it were still
 * running.
 */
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

/**
 * The index counts the readable runs. If the second of three has no id it becomes run-1, and
 * dropping an odd entry before it would make it run-0. Ids made this way are unique only within
 * their message.
 */
const readTools = (told: unknown): HarnessToolExecution[] | undefined =>
  listOf(readTool)(told)?.map((tool, index) => ({ ...tool, id: tool.id || idOfRun(index) }))

const readOutcome = (value: unknown) =>
  oneOf(value, ['complete', 'interrupted', 'stopped', 'error'])

const readMessage = recordReader<HarnessMessage>(
  {
    id: nonEmptyText,
    // Has no default, so a message with any other role is dropped.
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

/**
 * Both fields are required, so a request whose questions can't be read is left out of the active
 * turn or event that holds it.
 */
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

/**
 * Each required field has a default, so even an empty record reads as an active turn.
 */
const readActiveTurn = recordReader<HarnessActiveTurn>(
  {
    turnId: text,
    streamId: text,
    assistantMessageId: text,
    lastEventSeq: number,
    status: text,
  },
  { userMessageId: asText, pendingAskUser: readQuestion, pendingPermission: readPermission },
)

const readArtifact = recordReader<HarnessArtifact>(
  { path: nonEmptyText, bytes: number, updatedAt: text },
  { messageId: asText },
)

const readToldView = recordReader<ToldSessionView>(
  {
    session: readSummary,
    revision: number,
    messages: orElse(listOf(readMessage), []),
    // The field is required but may be null. Without the ?? null an idle session would read as
    // undefined here and lose its whole view.
    activeTurn: (value) => readActiveTurn(value) ?? null,
    artifacts: orElse(listOf(readArtifact), []),
  },
  { messagesTruncated: asBoolean },
)

/**
 * Copies the revision of the view to its messages as well, since the answer carries a single
 * number for both.
 */
export function readSessionView(told: unknown): HarnessSessionView | undefined {
  const view = readToldView(told)
  return view && { ...view, messagesRevision: view.revision }
}

export function expectSessionView(told: unknown): HarnessSessionView {
  const view = readSessionView(told)
  if (!view) throw new Error(LINK_TEXTS.notCompleted)
  return view
}

export const readSubmitResult = recordReader<HarnessSubmitResult>(
  {
    // An unknown status makes the whole result unreadable. It mustn't get a default, for that
    // would claim an outcome the computer never gave.
    status: (value) => oneOf(value, ['accepted', 'inserted', 'pending', 'conflict']),
    sessionId: nonEmptyText,
    revision: number,
    intentId: nonEmptyText,
  },
  {
    reason: (value) => oneOf(value, ['session_busy', 'harness_busy']),
    blockedByTurnId: asText,
    turnId: asText,
    streamId: asText,
    userMessageId: asText,
    assistantMessageId: asText,
  },
)

/** What became of a turn. The user gets back what was in one of which the harness says nothing clear. */
export function expectSubmitResult(
  told: unknown,
  { sessionId, intentId }: Pick<HarnessSubmitResult, 'sessionId' | 'intentId'>,
): HarnessSubmitResult {
  // What the computer says comes last and wins over the ids of the turn, which only fill gaps. An
  // answer that is no record adds nothing, so it has no status and fails below.
  const result = readSubmitResult({ sessionId, intentId, ...(isRecord(told) && told) })
  if (!result) throw new HarnessRequestError(LINK_TEXTS.notCompleted, '')
  return result
}

/**
 * An event needs a session and a type. An unreadable optional part, such as the tool, is left out
 * and the event still arrives.
 */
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
