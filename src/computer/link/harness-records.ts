import type {
  AskUserAnswer,
  AskUserRequest,
  SessionChatPrefs,
  ToolExecution,
  TurnOutcome,
} from '@/foundation/records/chat-records'
import type { AskedPermission } from '../permission/permission-request'

/** What the harness on the user's computer sends, as far as the app reads it. */

export type LinkStatus = 'connecting' | 'online' | 'offline'

export interface HarnessHost {
  deviceId: string
  deviceName: string
  online: boolean
  /** How many replies it is writing. */
  usedSlots: number
  access?: { passwordRequired?: boolean }
}

export interface HarnessModel {
  id: string
  name: string
  modelId?: string
  supportsVision?: boolean
  reasoningEfforts?: string[]
  defaultReasoningEffort?: string
  /** What it costs, as a multiple of the usual. */
  multiplier?: number
}

export interface HarnessSessionSummary
  extends Pick<SessionChatPrefs, 'freeChatPairReorder' | 'showProcess' | 'responseMode'> {
  id: string
  title: string
  /** Rises with every change. */
  revision: number
  occupancy: { state: 'idle' | 'running'; turnId?: string; holderKind?: string }
  isPinned?: boolean
  updatedAt?: string
  lastMessageAt?: string
  messageCount?: number
  modelId?: string
  cloudChat?: boolean
  isHome?: boolean
  orbelId?: string
  orbelRole?: 'clone' | 'group'
  cloneStatus?: string
  groupHub?: boolean
  groupId?: string
  freeChat?: boolean
}

export interface HarnessOrbel {
  id: string
  name: string
  avatarId: string
  homeSessionId: string
  updatedAt?: string
  activity?: 'nap' | 'dreaming'
}

export interface HarnessGroupChat {
  id: string
  title: string
  hubSessionId: string
  hostOrbelId?: string
  memberOrbelIds: string[]
  /** By the id of the orbel. */
  memberNames?: Record<string, string>
  iconParts?: string[]
  hasCustomIcon?: boolean
  iconRev?: number | string
  iconDataUrl?: string
  status: string
  updatedAt?: string
  lastMessageAt?: string
  hasActivity?: boolean
}

export interface HarnessCatalog {
  hostDeviceId: string
  catalogEpoch: number
  maxConcurrentChatTurns: number
  usedSlots: number
  models: HarnessModel[]
  defaultMainModelId?: string
  sessions: HarnessSessionSummary[]
  orbels: HarnessOrbel[]
  groupChats?: HarnessGroupChat[]
}

export interface CatalogPatch
  extends Partial<
    Pick<HarnessCatalog, 'catalogEpoch' | 'maxConcurrentChatTurns' | 'usedSlots' | 'models'>
  > {
  removeSessionIds?: string[]
  upsertSessions?: HarnessSessionSummary[]
  removeOrbelIds?: string[]
  upsertOrbels?: HarnessOrbel[]
}

/** An image that the server holds. */
export interface HarnessImageRef {
  id: string
  ref: string
  mimeType: string
  fileName?: string
  bytes?: number
}

export type HarnessToolExecution = Pick<
  ToolExecution,
  'id' | 'toolName' | 'status' | 'summary' | 'error'
>

export interface HarnessMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  createdAt: string
  finishTime?: string
  modelId?: string
  consumedCredits?: number
  images?: (HarnessImageRef & { caption?: string })[]
  toolExecutions?: HarnessToolExecution[]
  /** Absent while it is being written. */
  turnOutcome?: TurnOutcome
  streamError?: string
  speakerOrbelId?: string
}

export type HarnessAskRequest = Pick<AskUserRequest, 'id' | 'questions'>

export interface HarnessPermissionRequest extends AskedPermission {
  id: string
  exec?: AskedPermission['exec'] & { justification?: string }
}

export interface HarnessActiveTurn {
  turnId: string
  streamId: string
  assistantMessageId: string
  userMessageId?: string
  lastEventSeq: number
  status: string
  pendingAskUser?: HarnessAskRequest
  pendingPermission?: HarnessPermissionRequest
}

/** A file of the session's folder on the computer. */
export interface HarnessArtifact {
  path: string
  bytes: number
  updatedAt: string
  /** The reply that wrote it. */
  messageId?: string
}

/** A whole session, as the harness tells it. */
export interface ToldSessionView {
  session: HarnessSessionSummary
  revision: number
  messages: HarnessMessage[]
  activeTurn: HarnessActiveTurn | null
  artifacts: HarnessArtifact[]
  /** Older messages were left out. */
  messagesTruncated?: boolean
}

/** The phone's copy of a session. */
export interface HarnessSessionView extends ToldSessionView {
  /** With which the messages came: the list of tasks raises `revision` before they are there. */
  messagesRevision: number
}

export interface HarnessTurnEvent {
  sessionId: string
  event: {
    type: string
    messageId?: string
    seq?: number
    delta?: string
    tool?: HarnessToolExecution
    request?: HarnessAskRequest
    turnOutcome?: TurnOutcome
    error?: string
  }
}

export interface HarnessPermissionPrompt {
  sessionId: string
  turnId: string
  request: HarnessPermissionRequest
}

export interface HarnessSubmitInput {
  /** The same id may be sent again: the harness takes each only once. */
  intentId?: string
  sessionId: string
  /**
   * The state of the session that the user saw. Where others have changed it since, the harness holds
   * the turn back.
   */
  expectedRevision: number
  content: string
  modelId?: string
  reasoningEffort?: string
  /** Starts anew from this message of the user. */
  rewindFromMessageId?: string
  continueAssistantMessageId?: string
  blockedByTurnId?: string
  images?: HarnessImageRef[]
}

export interface HarnessSubmitResult {
  status: 'accepted' | 'inserted' | 'pending' | 'conflict'
  sessionId: string
  revision: number
  intentId: string
  /** Why it has to wait. */
  reason?: 'session_busy' | 'harness_busy'
  blockedByTurnId?: string
  turnId?: string
  streamId?: string
  userMessageId?: string
  assistantMessageId?: string
}

export type PermissionDecision = 'deny' | 'allow' | 'always-allow'

export type HarnessPromptAnswer = { sessionId: string; turnId: string; requestId: string } & (
  | {
      kind: 'permission'
      permission: { requestId: string; decision: PermissionDecision; pathScope?: string }
    }
  | {
      kind: 'ask-user'
      askUser: { requestId: string; answers: AskUserAnswer[]; cancelled?: true }
    }
)

export interface HarnessWorkspaceFile {
  path: string
  content: string
  encoding: 'utf8' | 'base64'
  bytes: number
  updatedAt: string
}

/** Asks the user for the password of a computer. */
export interface HarnessPasswordPrompt {
  hostDeviceId: string
  hostName: string
  /** Why it is asked once more. */
  notice: { kind: 'invalid' } | { kind: 'locked'; retryAfterSec: number } | null
}
