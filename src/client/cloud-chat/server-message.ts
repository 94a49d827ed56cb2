import { closeThinkingBeforeNotice } from '@/engine/reply/cut-off-notice'
import type { ChatMessage, MessageImage } from '@/foundation/records/chat-records'
import { givenIn, type ReceivedMessage } from '@/foundation/records/message-reader'

/**
 * A message as the server has it. `local` is this device's copy, which may know what the server
 * does not send again, such as the data of photos.
 */
export function messageOfServer(row: ReceivedMessage, local?: ChatMessage): ChatMessage {
  // The first is no field of a message, and the others only this device knows.
  const { updatedAt, clientDelivery, streamError, streamErrorCode, ...received } = row
  const turnOutcome = row.turnOutcome ?? local?.turnOutcome
  const finishTime =
    row.finishTime ?? (row.turnOutcome && updatedAt ? updatedAt : local?.finishTime)
  const isReply = row.role === 'assistant'
  const hasEnded = turnOutcome === 'complete' || finishTime !== undefined
  const content = row.content ?? ''
  const replyToMessageIds = row.replyToMessageIds?.length
    ? row.replyToMessageIds
    : local?.replyToMessageIds
  return {
    ...givenIn(local ?? {}),
    ...received,
    role: isReply ? 'assistant' : 'user',
    content: isReply && hasEnded ? closeThinkingBeforeNotice(content) : content,
    createdAt: row.createdAt ?? local?.createdAt ?? new Date().toISOString(),
    images: imagesOfServer(row.images, local?.images),
    turnOutcome,
    // The server says only that a reply failed; its stream told this device why.
    ...(turnOutcome === 'error' && {
      streamError: local?.streamError,
      streamErrorCode: local?.streamErrorCode,
    }),
    finishTime,
    modelId: row.modelId || undefined,
    origin: row.origin || undefined,
    logicalTurnId: row.logicalTurnId ?? local?.logicalTurnId,
    chunkIndex: row.chunkIndex ?? local?.chunkIndex,
    ordinal: row.ordinal ?? local?.ordinal,
    replyToMessageIds,
  }
}

function imagesOfServer(
  images: MessageImage[] | undefined,
  local: MessageImage[] = [],
): MessageImage[] | undefined {
  if (!images) return local.length > 0 ? local : undefined
  return images.map((image, index) => {
    const same = local.find(
      ({ id, ref }) => (image.id && id === image.id) || (image.ref && ref === image.ref),
    )
    const base64 = image.base64 || local[index]?.base64 || same?.base64 || ''
    return { ...image, base64 }
  })
}
