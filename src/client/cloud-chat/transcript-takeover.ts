import type { CloudActiveTurn, CloudSessionDetail } from '@/api/chat/cloud-chat-records'
import { lastConversationMessageId } from '@/api/chat/cloud-session-identity'
import type { CloudTranscriptLoad } from '@/api/chat/cloud-transcript'
import { mergeCloudTranscriptChanges } from '@/api/chat/transcript-merge'
import { toOnlineModelId } from '@/foundation/models/model-choice'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { toEpochMs } from '@/foundation/records/session-times'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { hasSameFields } from '@/foundation/values/same-fields'
import { storedModelId, takeServerMarks } from './server-marks'
import { messageOfServer } from './server-message'

const headOf = (detail: CloudSessionDetail) =>
  nonEmptyTrimmed(detail.lastMessageId) ?? lastConversationMessageId(detail.messages)

/** Whether the server tells more than a reply that streams into the chat has brought. */
export function hasNews(
  session: ChatSession,
  { detail, delta, cursor }: CloudTranscriptLoad,
): boolean {
  const { messages, serverUpdatedAt = '', serverHeadMessageId, serverRevision } = session
  const head = headOf(detail)
  const isWhole = !delta && !cursor
  return (
    Boolean(delta || detail.activeTurn) ||
    messages.length === 0 ||
    (isWhole && detail.messages.length < messages.length) ||
    (detail.updatedAt ?? '') > serverUpdatedAt ||
    Boolean(head && serverHeadMessageId && head !== serverHeadMessageId) ||
    (detail.revision !== undefined &&
      serverRevision !== undefined &&
      detail.revision !== serverRevision)
  )
}

/** Takes over what the server says of the chat itself; its messages are another matter. */
export function takeSessionFields(session: ChatSession, detail: CloudSessionDetail): void {
  // The server doesn't know yet what the user has picked for a message that it hasn't got.
  const newest = session.messages.findLast(({ role }) => role === 'user')
  const modelId = newest?.clientDelivery ? undefined : toOnlineModelId(detail.modelId)
  session.serverSessionId = detail.id
  session.llmSessionId = detail.id
  session.title = detail.title || session.title
  if (modelId) session.modelId = storedModelId(modelId)
  takeServerMarks(session, detail)
  session.updatedAt = detail.updatedAt ?? session.updatedAt
  session.serverUpdatedAt = detail.updatedAt
  session.serverRevision = detail.revision ?? session.serverRevision
  session.serverHeadMessageId = headOf(detail) ?? session.serverHeadMessageId
}

/** Whether the stream has already brought more of the reply than the server's answer holds. */
export function isStreamAhead(session: ChatSession, turn?: CloudActiveTurn | null): boolean {
  const followed = session.activeCloudTurn
  return followed?.turnId === turn?.turnId && (followed?.lastSeq ?? 0) > (turn?.lastEventSeq ?? 0)
}

export function takeMessages(session: ChatSession, load: CloudTranscriptLoad): void {
  const keptIds = new Set(
    session.messages.filter((message) => message.clientDelivery).map(({ id }) => id),
  )
  const isAhead = isStreamAhead(session, load.detail.activeTurn)
  if (isAhead) for (const id of replyIds(session)) keptIds.add(id)
  const merged = mergeCloudTranscriptChanges(session.messages, load, messageOfServer, keptIds)
  // The server places every message that it has; others are left over from a send that was cut off.
  const rows = load.delta
    ? merged.filter(({ id, ordinal }) => ordinal !== undefined || keptIds.has(id))
    : merged
  session.messages = keepUnchanged(withoutDelivered(rows, session.messages), session.messages)
  // What the server has of the kept messages is still to be asked for, once the turn is over.
  const revision = session.cloudTranscript?.revision ?? 0
  session.cloudTranscript = isAhead && load.cursor ? { ...load.cursor, revision } : load.cursor
  session.serverHeadMessageId ||= lastConversationMessageId(session.messages)
}

/** A message that says nothing new stays the same record, so that its row is not drawn again. */
function keepUnchanged(messages: ChatMessage[], before: ChatMessage[]): ChatMessage[] {
  const known = new Map(before.map((message) => [message.id, message]))
  return messages.map((message) => {
    const same = known.get(message.id)
    return same && hasSameFields(same, message) ? same : message
  })
}

/** So far may the clocks of device and server be apart. */
const DELIVERY_SPAN_MS = 5 * 60_000

/**
 * The server may have taken a message whose answer is still on its way, or was lost with the
 * connection. It must not be there twice, nor to be sent again.
 */
function withoutDelivered(messages: ChatMessage[], before: ChatMessage[]): ChatMessage[] {
  const knownIds = new Set(before.map(({ id }) => id))
  const arrived = messages.filter(({ id, role }) => role === 'user' && !knownIds.has(id))
  const isTakenAs = (failed: ChatMessage) => (message: ChatMessage) =>
    message.content.trim() === failed.content.trim() &&
    Math.abs(toEpochMs(message.createdAt) - toEpochMs(failed.createdAt)) < DELIVERY_SPAN_MS
  return messages.filter((message) => {
    const index = message.clientDelivery ? arrived.findIndex(isTakenAs(message)) : -1
    // Each stands for one: the same words may have been sent twice.
    return index < 0 || !arrived.splice(index, 1)
  })
}

/** All messages that the followed turn has written. */
function replyIds({ messages, activeCloudTurn }: ChatSession): string[] {
  const current = messages.find(({ id }) => id === activeCloudTurn?.assistantMessageId)
  return messages
    .filter(
      (message) =>
        message === current ||
        (message.logicalTurnId && message.logicalTurnId === current?.logicalTurnId),
    )
    .map(({ id }) => id)
}
