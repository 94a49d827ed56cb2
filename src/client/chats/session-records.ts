import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import type {
  ArtifactMirrorItem,
  ChatMessage,
  ChatSession,
  SessionChatPrefs,
} from '@/foundation/records/chat-records'
import type { DeliverySnapshot } from '@/vault/workspace/delivery-resolution'

/** What the lists and the open chat both show. */
export interface SessionMarks
  extends Pick<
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
    | 'orbelId'
    | 'miniprogTask'
    | 'channelLane'
    | 'lastOrdinal'
    | 'lastReadOrdinal'
    | 'hasUnread'
  > {
  modelId: string
}

/** One chat as the screens receive it; the messages are the record's own list. */
export interface SessionDetail
  extends SessionMarks,
    SessionChatPrefs,
    Pick<ChatSession, 'llmSessionId' | 'modelSelection' | 'orbelRole' | 'groupHub'> {
  kind: 'cli'
  messages: ChatMessage[]
  artifacts: []
  /** Cloud chats only, as the rest. Absent until the server has listed the files. */
  workspaceArtifacts?: ArtifactMirrorItem[]
  workspaceSnapshots?: DeliverySnapshot[]
  cloudAgentActivity?: CloudAgentActivity
  hasOlderMessages?: true
  /** How many messages the server holds, the older ones among them. */
  messageCount?: number
}

/** One chat as the lists show it. */
export interface SessionSummary extends SessionMarks {
  /** How many messages there are, as far as the device knows. */
  messageCount: number
  /** What was said last, where that is not to be read from the messages. */
  lastWords?: string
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
