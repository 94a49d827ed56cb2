/*
 * Joins chat records with what is known outside them, the files mirrored from the server and what
 * agents do there, into the shapes that screens receive. The open chat gets a detail and a list
 * row gets a summary; both start from the same marks, so their fallbacks agree. Activities are
 * kept in memory here alone, and go when the chat book reports that their chat was removed.
 * Details are built anew on each call, but their messages are the record's own list, so whoever
 * changes that list changes the record.
 */
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import { isCloudRecord } from '@/api/chat/cloud-session-identity'
import type { ChatSession } from '@/foundation/records/chat-records'
import { lastMessageCreatedAt, laterTimestamp } from '@/foundation/records/session-times'
import type { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import type { ChatBook } from './chat-book'
import { knownLastWords } from './last-words'
import type { SessionDetail, SessionMarks, SessionSummary } from './session-records'
import { sessionWorkingDirectory } from './session-workspace-paths'

/** Chats as the screens receive them: their records, and what is known of them beyond. */
export class SessionDetails {
  /** What agents do on the server, by the chats' ids. */
  private readonly activities = new Map<string, CloudAgentActivity>()

  constructor(
    private readonly chats: ChatBook,
    private readonly files: Pick<
      CloudWorkspaceMirror,
      'clearSession' | 'getItems' | 'getSnapshots'
    >,
  ) {
    // Both stores go by chat id and would keep their entries for a chat that is gone. Other kinds
    // of change leave them alone.
    chats.onChange(({ chat, kind }) => {
      if (kind !== 'removed') return
      this.activities.delete(chat.id)
      files.clearSession(chat.id)
    })
  }

  /**
   * The cloud parts are spread last, so for a local chat their keys are absent rather than
   * undefined.
   */
  of(chat: ChatSession): SessionDetail {
    return {
      ...marksOf(chat),
      kind: 'cli',
      messages: chat.messages,
      artifacts: [],
      llmSessionId: chat.llmSessionId,
      modelSelection: chat.modelSelection,
      orbelRole: chat.orbelRole,
      groupHub: chat.groupHub,
      freeChat: chat.freeChat,
      freeChatCuts: chat.freeChatCuts?.length ? chat.freeChatCuts : undefined,
      freeChatPairReorder: chat.freeChatPairReorder,
      showReplyLinks: chat.showReplyLinks,
      showProcess: chat.showProcess,
      responseMode: chat.responseMode,
      narrationPolicy: chat.narrationPolicy,
      ...this.cloudPartsOf(chat),
    }
  }

  find(chatId: string): SessionDetail | null {
    const chat = this.chats.get(chatId)
    return chat ? this.of(chat) : null
  }

  activityOf(chatId: string): CloudAgentActivity | undefined {
    return this.activities.get(chatId)
  }

  /** Says whether the activity differs from the one known before. */
  recordActivity(chatId: string, activity?: CloudAgentActivity | null): boolean {
    const known = this.activities.get(chatId)
    // Compared as JSON, so an equal copy counts as no change, while the same fields in another
    // order count as one. Null and undefined both stand for no activity.
    if (JSON.stringify(known ?? null) === JSON.stringify(activity ?? null)) return false
    if (activity) this.activities.set(chatId, activity)
    else this.activities.delete(chatId)
    return true
  }

  private cloudPartsOf(chat: ChatSession): Partial<SessionDetail> {
    if (!isCloudRecord(chat)) return {}
    const { id, cloudChat, cloudTranscript } = chat
    // An empty list of files is passed on and says that there are none; without a list the key is
    // left out. Empty snapshots are left out too.
    const artifacts = this.files.getItems(id)
    const snapshots = this.files.getSnapshots(id)
    return {
      ...(artifacts && { workspaceArtifacts: artifacts }),
      ...(snapshots.length > 0 && { workspaceSnapshots: snapshots }),
      ...(cloudChat && {
        cloudAgentActivity: this.activities.get(id),
        hasOlderMessages: cloudTranscript?.hasOlder || undefined,
        messageCount: chat.serverMessageCount,
      }),
    }
  }
}

/**
 * Empty strings fall back as missing values do, because of the || operator: a chat "a" without a
 * folder gets "workspace/sessions/a". A missing model becomes "auto" in cloud chats only.
 */
function marksOf(session: ChatSession): SessionMarks {
  const { id, cloudChat } = session
  return {
    id,
    title: session.title,
    createdAt: session.createdAt,
    updatedAt: session.updatedAt,
    workspaceId: session.workspaceId || id,
    workingDirectory: session.workingDirectory || sessionWorkingDirectory(id),
    modelId: session.modelId || (cloudChat ? 'auto' : ''),
    pinnedAt: session.pinnedAt ?? null,
    archivedAt: session.archivedAt ?? null,
    cloudChat,
    serverSessionId: session.serverSessionId,
    orbelId: session.orbelId,
    miniprogTask: session.miniprogTask,
    channelLane: session.channelLane,
    lastOrdinal: session.lastOrdinal,
    lastReadOrdinal: session.lastReadOrdinal,
    hasUnread: session.hasUnread,
  }
}

export function summaryOf(session: ChatSession): SessionSummary {
  // The device may hold only the newest messages, or ones the server has not counted yet. So the
  // larger count and the later time are taken: with 200 messages here and 250 there, the row says
  // 250.
  const lastMessageAt = lastMessageCreatedAt(session.messages)
  return {
    ...marksOf(session),
    messageCount: Math.max(session.messages.length, session.serverMessageCount ?? 0),
    lastWords: knownLastWords(session),
    lastMessageAt: laterTimestamp(session.serverLastMessageAt, lastMessageAt),
  }
}
