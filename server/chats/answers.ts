import type {
  CloudActiveTurn,
  CloudAgentActivity,
  CloudBackgroundLane,
  CloudMessagesPage,
  CloudSessionChanges,
  CloudSessionDetail,
  CloudSessionStatus,
  CloudSessionSummary,
  CloudTranscriptWindow,
} from '@/api/chat/cloud-chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'
import type { Turn } from '../agent/turn'
import type { Chat, StoredMessage } from './record'

const DEFAULT_ROWS = 50
const MAX_ROWS = 200

export function summaryOf(chat: Chat): CloudSessionSummary & { id: string } {
  const last = chat.messages.at(-1)
  const newestReply = chat.messages.findLast(({ role }) => role === 'assistant')
  return {
    id: chat.id,
    llmSessionId: chat.id,
    title: chat.title,
    status: chat.status,
    createdAt: chat.createdAt,
    updatedAt: chat.updatedAt,
    lastMessageAt: last?.createdAt,
    lastMessageId: last?.id,
    messageCount: chat.messages.length,
    revision: chat.revision,
    modelId: chat.modelId,
    modelSelection: chat.modelSelection,
    orbelId: chat.orbelId,
    lastOrdinal: last?.ordinal ?? null,
    lastReadOrdinal: chat.lastReadOrdinal,
    hasUnread: (newestReply?.ordinal ?? 0) > chat.lastReadOrdinal,
    freeChat: chat.freeChat ?? false,
    freeChatPairReorder: chat.freeChatPairReorder,
    showReplyLinks: chat.showReplyLinks,
    showProcess: chat.showProcess ?? null,
    responseMode: chat.responseMode ?? null,
    narrationPolicy: chat.narrationPolicy ?? null,
    freeChatCuts: chat.freeChatCuts,
  }
}

/** Why a reply failed is told once, by its stream; what its tools found is for the model alone. */
function rowOf(message: StoredMessage): ReceivedMessage {
  const { revision: _, streamError: __, streamErrorCode: ___, ...row } = message
  const toolExecutions = row.toolExecutions?.map(({ result: _, ...tool }) => tool)
  return { ...row, toolExecutions }
}

function windowOf(chat: Chat, rows: StoredMessage[]): CloudTranscriptWindow {
  const [first] = rows
  return {
    firstOrdinal: first?.ordinal ?? chat.nextOrdinal,
    hasOlder: first !== undefined && first !== chat.messages[0],
  }
}

const rowLimit = (limit: number | undefined) => Math.min(limit || DEFAULT_ROWS, MAX_ROWS)

function activeTurnOf(turn: Turn | undefined): CloudActiveTurn | null {
  if (!turn) return null
  return {
    turnId: turn.id,
    assistantMessageId: turn.reply.id,
    lastEventSeq: turn.lastSeq,
    ...(turn.question && { pendingAskUser: turn.question }),
  }
}

/** What runs in a chat at the moment. */
export interface ChatActivity {
  turn?: Turn
  jobs: Pick<CloudAgentActivity, 'backgroundJobs' | 'recentJobs'>
  /** Where else its orbel is answering. */
  lanes: CloudBackgroundLane[]
}

export function statusOf(chat: Chat, { turn, jobs, lanes }: ChatActivity): CloudSessionStatus {
  const isWorking = turn !== undefined || Boolean(jobs.backgroundJobs?.length)
  return {
    revision: chat.revision,
    activeTurn: activeTurnOf(turn),
    agentActivity: {
      state: isWorking ? 'working' : 'idle',
      foregroundTurn: turn ? { turnId: turn.id } : null,
      backgroundLanes: lanes,
      ...jobs,
    },
  }
}

/** The newest rows with all that the app shows of a chat. */
export function detailOf(chat: Chat, activity: ChatActivity, limit?: number): CloudSessionDetail {
  const rows = chat.messages.slice(-rowLimit(limit))
  return {
    ...summaryOf(chat),
    ...statusOf(chat, activity),
    messages: rows.map(rowOf),
    window: windowOf(chat, rows),
  }
}

export function pageBefore(chat: Chat, ordinal: number, limit?: number): CloudMessagesPage {
  const older = chat.messages.filter((message) => message.ordinal < ordinal)
  const rows = older.slice(-rowLimit(limit))
  return { messages: rows.map(rowOf), window: windowOf(chat, rows), revision: chat.revision }
}

/** What changed since a revision, in the part of the transcript that the device holds. */
export function changesSince(
  chat: Chat,
  activity: ChatActivity,
  { revision, fromOrdinal }: { revision: number; fromOrdinal: number },
): CloudSessionChanges {
  const last = chat.messages.at(-1)
  const base = {
    ...statusOf(chat, activity),
    session: summaryOf(chat),
    messageCount: chat.messages.length,
    lastMessageId: last?.id,
    lastOrdinal: last?.ordinal ?? null,
  }
  // A revision from the future belongs to a chat that was restored to an earlier state.
  if (revision > chat.revision) {
    const { messages, window = windowOf(chat, []) } = detailOf(chat, activity)
    return { ...base, reset: true, messages, window }
  }
  const upserts = chat.messages.filter(
    (message) => message.revision > revision && message.ordinal >= fromOrdinal,
  )
  const deletes = chat.removed.filter((removed) => removed.revision > revision)
  return {
    ...base,
    reset: false,
    upserts: upserts.map(rowOf),
    deletes: deletes.map(({ id }) => ({ id })),
  }
}
