import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import type { CloudTranscriptLoad } from '@/api/chat/cloud-transcript'
import type { CloudTranscriptCursor } from '@/foundation/records/chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'

/**
 * The transcript as it was when the turn began. The reply may be half written or done by the time
 * the transcript arrives, but its stream tells all of it, from the first event; taking over both
 * would double it. The revision stays behind as well, so that the next poll fetches the finished
 * reply with what only the server knows of it.
 */
export function loadAtTurnStart(
  load: CloudTranscriptLoad,
  { turnId, assistantMessageId }: Pick<CloudTurnSubmitResult, 'turnId' | 'assistantMessageId'>,
  known: CloudTranscriptCursor | undefined,
): CloudTranscriptLoad {
  const { detail, delta, cursor } = load
  const replyId = assistantMessageId || detail.activeTurn?.assistantMessageId || ''
  const before = (rows: ReceivedMessage[]) => withoutReply(rows, replyId)
  return {
    detail: {
      ...detail,
      messages: before(detail.messages),
      activeTurn: { turnId, assistantMessageId: replyId, lastEventSeq: 0 },
    },
    ...(delta && { delta: { ...delta, upserts: before(delta.upserts) } }),
    ...(cursor && { cursor: { ...cursor, revision: known?.revision ?? 0 } }),
  }
}

function withoutReply(rows: ReceivedMessage[], replyId: string): ReceivedMessage[] {
  const first = rows.find(({ id }) => id === replyId)
  if (!first) return rows
  const { logicalTurnId } = first
  return rows
    .filter((row) => row === first || !logicalTurnId || row.logicalTurnId !== logicalTurnId)
    .map((row) => (row === first ? emptyReply(row) : row))
}

const emptyReply = ({ id, role, ordinal, createdAt, replyToMessageIds }: ReceivedMessage) => ({
  id,
  role,
  ordinal,
  createdAt,
  replyToMessageIds,
})
