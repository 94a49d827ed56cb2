import type {
  HarnessArtifact,
  HarnessCatalog,
  HarnessHost,
  HarnessMessage,
  HarnessSessionSummary,
  HarnessSubmitResult,
} from '@/computer/link/harness-records'

export interface HostFile extends HarnessArtifact {
  content: string
  encoding: 'utf8' | 'base64'
}

/** Who wrote or removed a message last, and which revision that made. */
interface MessageChange {
  by: string
  revision: number
}

export interface HostSession extends Omit<HarnessSessionSummary, 'occupancy' | 'messageCount'> {
  messages: HarnessMessage[]
  files: HostFile[]
  changes: MessageChange[]
  /** Messages that were written into a running reply and wait for theirs. */
  unanswered: string[]
  /** What became of each turn that a phone sent, for it may ask twice. */
  taken: Record<string, HarnessSubmitResult>
}

/** A simulated computer, as the state folder keeps it. */
export interface HostRecord
  extends Pick<HarnessHost, 'deviceId' | 'deviceName'>,
    Pick<
      HarnessCatalog,
      'maxConcurrentChatTurns' | 'models' | 'defaultMainModelId' | 'orbels' | 'groupChats'
    > {
  system: 'mac' | 'windows'
  /** Whether its owner has set an access password. */
  hasPassword: boolean
  catalogEpoch: number
  sessions: HostSession[]
  /** What the user has allowed for good. */
  allowed: string[]
  /** Pictures of group chats, by the group's id. */
  groupIcons: Record<string, { mimeType: string; content: string }>
}
