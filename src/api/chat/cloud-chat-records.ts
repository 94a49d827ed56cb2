import type { ToolExecution } from '@/foundation/records/chat-records'
import { ApiCallError } from '../http/api-call-error'

/**
 * The server's records of cloud chats. Their fields are the server's word: what the client relies
 * on is checked where an answer arrives, the rest where it is taken over into the client's records.
 */

export interface CloudSessionSummary {
  id: string
  llmSessionId?: string
  title?: string
  status?: 'active' | 'archived'
  createdAt?: string
  updatedAt?: string
  lastMessageAt?: string
  lastMessageId?: string
  revision?: number
  modelId?: string
  modelSelection?: boolean
  orbelId?: string
  lastOrdinal?: number | null
  lastReadOrdinal?: number
  hasUnread?: boolean
  freeChat?: unknown
  freeChatPairReorder?: unknown
  showReplyLinks?: unknown
  showProcess?: unknown
  responseMode?: unknown
  narrationPolicy?: unknown
  freeChatCuts?: unknown
}

export interface CloudSessionList {
  sessions: CloudSessionSummary[]
  totalPages?: number
}

interface CloudMessageImage {
  mimeType?: string
  base64?: string
  id?: string
  ref?: string
  fileName?: string
  url?: string
  caption?: string
}

export interface CloudChatMessage {
  id: string
  role?: string
  content?: string
  createdAt?: string
  updatedAt?: string
  /** The place in the transcript. */
  ordinal?: number
  images?: CloudMessageImage[]
  toolExecutions?: ToolExecution[]
  turnOutcome?: string
  finishTime?: string
  consumedCredits?: number
  modelId?: string
  origin?: string
  logicalTurnId?: string
  chunkIndex?: number
  replyToMessageIds?: string[]
  quoteMessageId?: string
  interactions?: unknown
  reactions?: unknown
}

export interface CloudTranscriptWindow {
  firstOrdinal: number
  hasOlder: boolean
}

export interface CloudActiveTurn {
  turnId: string
  assistantMessageId: string
  lastEventSeq: number
  pendingAskUser?: unknown
}

export interface CloudJob {
  id: string
  kind?: string
  summary?: string
  status: string
  /** What the job will do once its current step ends. */
  pendingControl?: 'pause' | 'cancel'
  progress?: { round: number; maxRounds: number; segment?: number; step?: string }
  controlActor?: 'agent' | 'user'
  controlReason?: string
  errorLabel?: string
  reviewPacks?: string[]
  totalRounds?: number
  stopReason?: string
  canResume?: boolean
  resultMessageId?: string
  createdAt?: string
  startedAt?: string
  finishedAt?: string
}

export interface CloudBackgroundLane {
  kind: string
  title?: string
}

/** What the agent of a chat does at the moment. */
export interface CloudAgentActivity {
  state?: string
  foregroundTurn?: unknown
  backgroundJobs?: CloudJob[]
  backgroundLanes?: CloudBackgroundLane[]
  recentJobs?: CloudJob[]
}

export interface CloudSessionStatus {
  revision: number
  activeTurn?: CloudActiveTurn | null
  agentActivity?: CloudAgentActivity
}

export interface CloudSessionDetail extends CloudSessionSummary {
  messages: CloudChatMessage[]
  window?: CloudTranscriptWindow
  activeTurn?: CloudActiveTurn | null
  agentActivity?: CloudAgentActivity
}

export type CloudSessionChanges = CloudSessionStatus & {
  session: CloudSessionSummary
  messageCount?: number
  lastMessageId?: string
  lastOrdinal?: number | null
} & (
    | { reset: true; messages: CloudChatMessage[]; window: CloudTranscriptWindow }
    | { reset?: false; upserts: CloudChatMessage[]; deletes: { id: string }[] }
  )

export interface CloudMessagesPage {
  messages: CloudChatMessage[]
  window: CloudTranscriptWindow
  revision: number
}

export interface CloudTurnSubmitResult {
  turnId: string
  streamId: string
  assistantMessageId?: string
  userMessageId?: string
}

export class CloudChatApiError extends ApiCallError {
  override readonly name = 'CloudChatApiError'

  constructor(
    message: string,
    status: number,
    code?: string,
    /** How many images the server takes, when it refused a message with more. */
    readonly maxImages?: number,
  ) {
    super(message, status, code)
  }
}
