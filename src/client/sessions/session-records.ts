/*
 * Declares the shapes in which chats reach the screens: a full detail, a list row and the
 * bootstrap that carries the rows. Detail and row both build on `ChatMarks`, which is picked from
 * the stored record.
 */
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import type {
  ArtifactMirrorItem,
  ChatMessage,
  ChatSession,
  SessionChatPrefs,
} from '@/foundation/records/chat-records'

/**
 * Picked by name, so a field's type follows `ChatSession`, and a new field of the record stays out
 * until it is listed here.
 */
type ChatMarks = Pick<
  ChatSession,
  | 'id'
  | 'title'
  | 'createdAt'
  | 'updatedAt'
  | 'workspaceId'
  | 'workingDirectory'
  | 'pinnedAt'
  | 'archivedAt'
  | 'cloudChat'
  | 'serverSessionId'
  | 'miniprogTask'
  | 'channelLane'
  | 'lastOrdinal'
  | 'lastReadOrdinal'
  | 'hasUnread'
>

/** One chat as the screens receive it; the messages are the record's own list. */
export interface SessionDetail extends ChatMarks, SessionChatPrefs {
  messages: ChatMessage[]
  /**
   * The type `[]` admits only an empty list.
   */
  artifacts: []
  llmSessionId?: string
  modelId: string
  kind: 'cli'
  orbelId?: string
  modelSelection?: boolean
  workspaceArtifacts?: ArtifactMirrorItem[]
  workspaceSnapshots?: unknown[]
  cloudAgentActivity?: CloudAgentActivity
  /**
   * True or absent; false is not a valid value.
   */
  hasOlderMessages?: true
}

/** One chat as the lists show it. */
export interface SessionSummary extends ChatMarks {
  modelId: string
  /**
   * Absent when neither a message nor the server gives a time.
   */
  lastMessageAt?: string
}

/** What the chat screens start from. */
export interface AgentBootstrap {
  appName: string
  appVersion: string
  workspaceRoot: string
  models: []
  skills: []
  sessions: SessionSummary[]
  workspaces: []
  orbels: []
  vaultPath: string
  activeChatSessionIds: string[]
  defaultMainModelId: string
  maxConcurrentChatTurns: number
}

export interface SessionStorageDiagnostics {
  lastPersistError: string | null
  lastPersistAt: string | null
  lastLoadError: string | null
  lastPersistBytes: number
  recoveredFromServerAt: string | null
  lastRecoveredCount: number
}
