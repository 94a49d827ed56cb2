import type { CloudChatMessage } from '@/api/chat/cloud-chat-records'
import { closeThinkingBeforeNotice } from '@/engine/reply/cut-off-notice'
import { normalizeChatInteractions } from '@/foundation/records/chat-interactions'
import type { ChatMessage, MessageImage, ToolExecution } from '@/foundation/records/chat-records'
import { normalizeReactions } from '@/foundation/records/message-reactions'
import { finiteNumber, isRecord, oneOf } from '@/foundation/values/json-values'

const OUTCOMES = ['complete', 'interrupted', 'stopped', 'error'] as const

/**
 * A message as the server has it. `local` is this device's copy, which may know what the server
 * does not send again, such as the data of photos.
 */
export function messageOfServer(row: CloudChatMessage, local?: ChatMessage): ChatMessage {
  const serverOutcome = oneOf(row.turnOutcome, OUTCOMES)
  const turnOutcome = serverOutcome ?? local?.turnOutcome
  const finishTime =
    row.finishTime ?? (serverOutcome && row.updatedAt ? row.updatedAt : local?.finishTime)
  const isReply = row.role === 'assistant'
  const hasEnded = turnOutcome === 'complete' || finishTime !== undefined
  const content = row.content ?? ''
  const replyToMessageIds = row.replyToMessageIds?.length
    ? row.replyToMessageIds
    : local?.replyToMessageIds
  return {
    id: row.id,
    role: isReply ? 'assistant' : 'user',
    content: isReply && hasEnded ? closeThinkingBeforeNotice(content) : content,
    createdAt: row.createdAt ?? local?.createdAt ?? new Date().toISOString(),
    images: imagesOfServer(row.images, local?.images),
    toolExecutions: toolsOfServer(row.toolExecutions),
    turnOutcome,
    // The server says only that a reply failed; its stream told this device why.
    ...(turnOutcome === 'error' && {
      streamError: local?.streamError,
      streamErrorCode: local?.streamErrorCode,
    }),
    finishTime,
    consumedCredits: finiteNumber(row.consumedCredits),
    modelId: row.modelId || undefined,
    origin: row.origin || undefined,
    logicalTurnId: row.logicalTurnId ?? local?.logicalTurnId,
    chunkIndex: finiteNumber(row.chunkIndex) ?? local?.chunkIndex,
    ordinal: finiteNumber(row.ordinal) ?? local?.ordinal,
    replyToMessageIds: replyToMessageIds && [...replyToMessageIds],
    quoteMessageId: row.quoteMessageId ?? local?.quoteMessageId,
    interactions: normalizeChatInteractions(row.interactions),
    reactions: normalizeReactions(row.reactions),
  }
}

/** Nothing where the server says `null`: whoever reads this copy relies on its types. */
function toolsOfServer(tools: unknown): ToolExecution[] | undefined {
  if (!Array.isArray(tools)) return undefined
  return tools.filter(isRecord).map((tool) => {
    const given = Object.entries(tool).filter(([, value]) => value !== null)
    return Object.fromEntries(given) as unknown as ToolExecution
  })
}

function imagesOfServer(
  images: CloudChatMessage['images'],
  local: MessageImage[] = [],
): MessageImage[] | undefined {
  if (!images) return local.length > 0 ? local : undefined
  return images.map((image, index) => {
    const same = local.find(
      ({ id, ref }) => (image.id && id === image.id) || (image.ref && ref === image.ref),
    )
    const base64 = image.base64 || local[index]?.base64 || same?.base64 || ''
    return { ...image, mimeType: image.mimeType ?? '', base64 }
  })
}
