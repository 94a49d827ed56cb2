/**
 * The records of chats as they are stored, synced and shown. Types only; times are ISO texts in UTC.
 * A field marked "kept" is written by nobody here, but survives when a stored file holds it.
 */

export type TurnOutcome = 'complete' | 'interrupted' | 'stopped' | 'error'
export type ResponseMode = 'default' | 'detailed' | 'high-responsiveness'
export type NarrationPolicy = 'accumulate' | 'discard-short' | 'discard'

export interface MessageImage {
  mimeType: string
  /** Empty when the image is only referenced. */
  base64: string
  id?: string
  ref?: string
  fileName?: string
  url?: string
  caption?: string
}

export interface ToolPathChange {
  path: string
  /** Servers may leave it out; ask `isVaultChange`. */
  isVault?: boolean
  previousContent?: string
  /** Absent where a server doesn't say it. */
  contentAfter?: string
  /** Kept. */
  diffUnavailable?: boolean
}

export interface ToolExecution {
  id: string
  toolName: string
  status: 'running' | 'success' | 'error'
  /** The tool's input is still being written. */
  preparing?: true
  /** JSON text. */
  arguments?: string
  summary?: string
  /** What the model gets back; local turns only. */
  result?: string
  error?: string
  durationMs?: number
  images?: MessageImage[]
  links?: unknown[]
  structuredPaths?: ToolPathChange[]
}

export interface AskUserOption {
  id: string
  label: string
  description?: string
}

export interface AskUserQuestion {
  id: string
  prompt: string
  options: AskUserOption[]
  allowMultiple: boolean
  allowOther: boolean
}

export interface AskUserAnswer {
  questionId: string
  selectedOptionIds: string[]
  otherText?: string
}

/** The agent asks the user to do something on its cloud computer's desktop. */
export interface DesktopHandoff {
  reason: string
  instructions?: string
  screenId: string
  expiresAt: string
}

/** Questions that an agent waits for, raised by a local turn or adopted from a cloud turn. */
export interface AskUserRequest {
  id: string
  sessionId: string
  questions: AskUserQuestion[]
  createdAt: string
  /** Cloud requests only, as the next two. */
  messageId?: string
  deferrable?: boolean
  handoff?: DesktopHandoff
}

export interface AskUserResponse {
  requestId: string
  cancelled: boolean
  answers: AskUserAnswer[]
}

export type ChatInteractionStatus = 'pending' | 'answered' | 'cancelled' | 'expired'

export interface SecretRequest {
  name: string
  label?: string
  description?: string
  /** Saving overwrites a secret of this name. */
  replaces?: true
}

export interface SecretImport {
  name: string
  disk: 'workspace' | 'vm'
  path: string
  bytes: number
  digest: string
  deleteAfter: boolean
  label?: string
  description?: string
  replaces?: true
}

export interface ChatInteraction {
  id: string
  kind: 'ask' | 'secret' | 'secret-import'
  status: ChatInteractionStatus
  /** The turn went on without waiting for the answer. */
  deferrable: boolean
  turnId: string
  createdAt: string
  questions: AskUserQuestion[]
  secret?: SecretRequest
  secretImport?: SecretImport
  answers?: AskUserAnswer[]
  answeredAt?: string
  answerMessageId?: string
  messageId?: string
}

export interface MessageReaction {
  emoji: string
  by: 'user' | 'assistant'
  createdAt: string
}

/** What the user gives with a message. Whoever sends or keeps it hands it on as a whole: `givenIn`. */
export interface GivenMessage {
  content: string
  images?: MessageImage[]
  /** Cloud chats only. */
  quoteMessageId?: string
}

export interface ChatMessage extends GivenMessage {
  id: string
  role: 'user' | 'assistant'
  /** The model's own output of a local reply, without the think tags put in for display. */
  rawContent?: string
  createdAt: string
  toolExecutions?: ToolExecution[]
  /** Absent while the reply runs. */
  turnOutcome?: TurnOutcome
  finishTime?: string
  consumedCredits?: number
  modelId?: string
  origin?: string
  logicalTurnId?: string
  chunkIndex?: number
  ordinal?: number
  replyToMessageIds?: string[]
  interactions?: ChatInteraction[]
  reactions?: MessageReaction[]
  /** A cloud message that the server has not accepted yet. */
  clientDelivery?: 'sending' | 'failed'
  streamError?: string
  streamErrorCode?: string
  /** Kept. */
  latency?: Record<string, unknown>
  /** Kept. */
  turnContext?: unknown
  /** Kept. */
  toolCalls?: unknown[]
  /** Kept. */
  silentToolFailure?: boolean
}

export interface FreeChatCut {
  at: string
  freeChat: boolean
  afterMessageId?: string
}

export interface SessionChatPrefs {
  freeChat?: true
  freeChatPairReorder?: boolean
  showReplyLinks?: boolean
  showProcess?: boolean
  responseMode?: ResponseMode
  narrationPolicy?: NarrationPolicy
  freeChatCuts?: FreeChatCut[]
}

/** Which window of the server's transcript a cloud chat holds. */
export interface CloudTranscriptCursor {
  revision: number
  firstOrdinal: number
  hasOlder: boolean
  rowFormat: 2
}

/** The cloud turn that this device follows. */
export interface CloudTurnRef {
  turnId: string
  streamId: string
  assistantMessageId: string
  lastSeq: number
  /** By the user; the server is yet to hear of it. */
  isStopped?: true
}

export interface CompactionRecord {
  id: string
  sessionId: string
  createdAt: string
  strategy: 'harness-trim' | 'summary-model'
  sourceTurnRange: [number, number]
  tokenBefore: number
  tokenAfter: number
  compactionGenerationId: string
}

/** The newest line of a chat whose messages are not on the device. */
export interface LastWords {
  text: string
  /** When the server says that the last message came. */
  at: string
}

export interface ChatSession extends SessionChatPrefs {
  id: string
  title: string
  messages: ChatMessage[]
  createdAt: string
  updatedAt: string
  pinnedAt: string | null
  archivedAt: string | null
  workspaceId: string
  workingDirectory: string
  cloudChat: boolean
  serverSessionId?: string
  llmSessionId?: string
  modelId?: string
  /** False: the user may not choose the model. */
  modelSelection?: boolean
  orbelId?: string
  orbelRole?: 'home' | 'clone' | 'group'
  /** A read-only conversation of a mini program's task. */
  miniprogTask?: true
  /** A read-only conversation of a connector's channel. */
  channelLane?: string
  /** Others have begun it, and its user has written some of that anew: its messages tell it no more. */
  isRewrittenFork?: true
  serverUpdatedAt?: string
  serverHeadMessageId?: string
  serverRevision?: number
  serverLastMessageAt?: string
  serverMessageCount?: number
  lastWords?: LastWords
  lastOrdinal?: number | null
  lastReadOrdinal?: number
  hasUnread?: boolean
  cloudTranscript?: CloudTranscriptCursor
  activeCloudTurn?: CloudTurnRef
  cloudBannerDismissed?: true
  compactions?: CompactionRecord[]
  /** Kept. */
  cloudContextUsage?: unknown
  /** Kept. */
  groupHub?: unknown
}

/** A file of the workspace that a cloud turn named. */
export interface TurnArtifact {
  id: string
  path: string
  mimeType: string
  bytes: number
  source: string
  ref: string
  createdAt: string
  updatedAt: string
}

export interface ArtifactMirrorItem extends TurnArtifact {
  downloadState: 'pending' | 'remote' | 'downloading' | 'ready' | 'error'
  /** Relative to the chat's folder; only when ready. */
  localPath?: string
  downloadError?: string
  messageId?: string
}

/** What is known of a reply only when its turn is over. */
export type ReplyFacts = Pick<ChatMessage, 'finishTime' | 'consumedCredits' | 'modelId'>

/** What happens to the messages of a running turn, whoever runs it. */
export type ReplyEvent = {
  messageId: string
  streamId?: string
  turnId?: string
} & (
  | { type: 'session-preparing' }
  | { type: 'response-started' }
  | { type: 'delta'; delta: string; toolExecutions?: ToolExecution[] }
  | { type: 'content-snapshot'; content: string }
  | { type: 'assistant-chunk'; previousMessageId: string; chunkIndex: number; content: string }
  | { type: 'tool-input' | 'tool-start' | 'tool-complete'; tool: ToolExecution }
  | {
      type: 'workspace-artifact'
      workspaceArtifactOp: 'upsert' | 'delete'
      workspaceArtifacts: ArtifactMirrorItem[]
      workspaceArtifact?: ArtifactMirrorItem
    }
  | { type: 'turn-slot-wait'; content: string }
  | ({
      type: 'done'
      turnOutcome?: TurnOutcome
      desktopEnv?: 'used' | 'available'
    } & ReplyFacts)
  | { type: 'error'; error: string; streamErrorCode?: string }
  | { type: 'stopped'; turnOutcome?: 'stopped' | 'interrupted' }
  | { type: 'send-failed'; error: string }
  | { type: 'update'; message: ChatMessage }
)

/** What happens in a running turn, local or cloud, as the screens receive it. */
export type ChatStreamEvent = ReplyEvent & {
  /** The local id of the chat. */
  sessionId: string
}
