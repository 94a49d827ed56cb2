import type { ReceivedAskRequest } from '@/foundation/records/ask-user-questions'
import type { FreeChatCut } from '@/foundation/records/chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'
import { ApiCallError } from '../http/cloud-request'

/** The server's records of cloud chats. */

export interface CloudSessionSummary {
  id: string
  llmSessionId?: string
  title?: string
  status?: 'active' | 'archived'
  createdAt?: string
  updatedAt?: string
  lastMessageAt?: string
  lastMessageId?: string
  messageCount?: number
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
  freeChatCuts?: FreeChatCut[]
}

export interface CloudSessionList {
  sessions: CloudSessionSummary[]
  /** False when the page named chats that could not be told. */
  isWhole: boolean
  totalPages: number
}

export interface CloudTranscriptWindow {
  firstOrdinal: number
  hasOlder: boolean
}

export interface CloudActiveTurn {
  turnId: string
  assistantMessageId: string
  lastEventSeq: number
  pendingAskUser?: ReceivedAskRequest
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
  messages: ReceivedMessage[]
  window?: CloudTranscriptWindow
  activeTurn?: CloudActiveTurn | null
  agentActivity?: CloudAgentActivity
}

interface SessionNews extends CloudSessionStatus {
  session: CloudSessionSummary
  messageCount?: number
  lastMessageId?: string
  lastOrdinal?: number | null
}

/** The newest rows, in place of all that the client holds. */
export interface TranscriptReset extends SessionNews {
  reset: true
  messages: ReceivedMessage[]
  window: CloudTranscriptWindow
}

export interface TranscriptChanges extends SessionNews {
  reset?: false
  upserts: ReceivedMessage[]
  deletes: { id: string }[]
}

export type CloudSessionChanges = TranscriptReset | TranscriptChanges

export interface CloudMessagesPage {
  messages: ReceivedMessage[]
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
