import { asList, asText, isRecord, oneOf } from '@/foundation/values/json-values'
import { LINK_TEXTS } from './harness-errors'
import type {
  HarnessCatalog,
  HarnessMessage,
  HarnessSessionSummary,
  HarnessSessionView,
} from './harness-records'

/**
 * Programs of any age run on the user's computers. Whatever is odd in their answers is passed over,
 * for one such record must not end the screen that shows all of them.
 */

const recordsWithId = <Entry extends { id: string }>(told: unknown): Entry[] =>
  asList(told).filter((entry): entry is Entry => isRecord(entry) && Boolean(asText(entry.id)))

const listOrNone = <Entry>(told: Entry[] | undefined) => (Array.isArray(told) ? told : undefined)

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

const readMessage = (message: HarnessMessage): HarnessMessage => {
  const { content, images, toolExecutions } = message
  const isRight = typeof content === 'string' && !images && !toolExecutions
  if (isRight) return message
  return {
    ...message,
    content: asText(content) ?? '',
    images: listOrNone(images),
    toolExecutions: listOrNone(toolExecutions),
  }
}

const isArtifact = (file: unknown): file is HarnessSessionView['artifacts'][number] =>
  isRecord(file) && Boolean(asText(file.path))

export function readSessionView(told: unknown): HarnessSessionView {
  if (!isRecord(told) || !isRecord(told.session)) throw new Error(LINK_TEXTS.notCompleted)
  const view = told as unknown as HarnessSessionView
  return {
    ...view,
    session: readSummary(view.session),
    messages: recordsWithId<HarnessMessage>(view.messages)
      .filter(({ role }) => oneOf(role, ['user', 'assistant']))
      .map(readMessage),
    artifacts: asList(view.artifacts).filter(isArtifact),
    activeTurn: isRecord(view.activeTurn) ? view.activeTurn : null,
  }
}
