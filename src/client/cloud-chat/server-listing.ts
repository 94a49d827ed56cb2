import type { CloudSessionSummary } from '@/api/chat/cloud-chat-records'
import { lastConversationMessageId } from '@/api/chat/cloud-session-identity'
import type { ChatSession } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { RunningTurns } from '../turns/running-turns'

/** What the last listing said of a chat. */
interface ListedMarks {
  updatedAt?: string
  headMessageId?: string
  revision?: number
}

/** Memory holds nothing of the chat but what the server has not got. */
export const isUnloaded = ({ messages }: ChatSession) =>
  messages.every(({ clientDelivery }) => clientDelivery)

/** Compares the chats held with what the last listing said of them, to spare most requests. */
export class ServerListing {
  private readonly marks = new Map<string, ListedMarks>()

  constructor(private readonly turns: RunningTurns) {}

  /** What a listing leaves out stays. */
  record({ id, updatedAt, lastMessageId, revision }: CloudSessionSummary): void {
    const known = this.marks.get(id)
    this.marks.set(id, {
      updatedAt: updatedAt || known?.updatedAt,
      headMessageId: nonEmptyTrimmed(lastMessageId) ?? known?.headMessageId,
      revision: revision ?? known?.revision,
    })
  }

  /** Whether any listing has named the chat of the server. */
  has(serverSessionId: string): boolean {
    return this.marks.has(serverSessionId)
  }

  /** Whether the server may tell more of the chat than this device holds. */
  isAhead(chat: ChatSession): boolean {
    const { messages, serverUpdatedAt, serverRevision, serverHeadMessageId } = chat
    const isRunning = chat.activeCloudTurn || this.turns.isRunning(chat.id)
    const hasMarks = serverUpdatedAt || serverHeadMessageId || serverRevision !== undefined
    if (isRunning || isUnloaded(chat) || !hasMarks) return true
    const listed = this.marks.get(chat.serverSessionId?.trim() ?? '')
    if (!listed) return false
    const { updatedAt, headMessageId, revision } = listed
    const head = serverHeadMessageId || lastConversationMessageId(messages)
    // A stream brings the reply, but neither its cards nor what others changed in the chat meanwhile.
    const heldRevision = chat.cloudTranscript?.revision ?? Number.POSITIVE_INFINITY
    return (
      Boolean(updatedAt && serverUpdatedAt && updatedAt > serverUpdatedAt) ||
      Boolean(headMessageId && headMessageId !== head) ||
      (revision !== undefined && (revision !== serverRevision || revision > heldRevision))
    )
  }

  /** What marks a chat whose reply streamed in as being in step with the server. */
  marksInStep(chat: ChatSession): Partial<ChatSession> {
    const { updatedAt, headMessageId, revision } = this.marks.get(chat.serverSessionId ?? '') ?? {}
    return {
      ...(updatedAt && { updatedAt, serverUpdatedAt: updatedAt }),
      serverHeadMessageId:
        headMessageId || chat.serverHeadMessageId || lastConversationMessageId(chat.messages),
      serverRevision: revision ?? chat.serverRevision,
    }
  }
}
