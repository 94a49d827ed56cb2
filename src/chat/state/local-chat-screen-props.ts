import type { SplitSide } from '@/foundation/layout/split-layout'
import type { StoreView } from '@/foundation/state/store'

/** Where the user is among the phone's own chats. */
export interface ChatPlace {
  selectedId: string | null
  /** Whether a conversation covers the chat home. */
  inChat: boolean
  /** The drawer with the chats over a conversation. */
  showSessions: boolean
  showChatPanel: boolean
  /** What the chat screen has been asked for and has not yet taken up, the oldest first. */
  chatRequests: readonly ChatRequest[]
}

/** The place is kept by the shell, for a way through the app may lead through the chats. */
export interface ChatNavigation {
  store: StoreView<ChatPlace>
  /** Counts at once. */
  go: (step: Partial<ChatPlace>) => void
}

/** What the shell tells the chat screen, and hears from it. */
export interface LocalChatScreenProps {
  /** The same one as long as the screen is there. */
  navigation: ChatNavigation
  /** Where there is room beside a conversation: what stands there. */
  beside: { side: SplitSide; setSide: (side: SplitSide) => void } | null
  onOpenVaultFile: (path: string) => void
  /** Switch between home and conversation without animation. */
  stackInstant: boolean
  /** Leaves the conversation for the chat home, at once. */
  onOpenFullSessionList: () => void
  onOpenOrbelDetails: (orbelId: string) => void
}

/** What other parts of the app ask of the chat screen. Each is carried out once, then forgotten. */
export type ChatRequest =
  /** Text for the composer of a chat that was just made. */
  | { kind: 'draft'; sessionId: string; text: string }
  | { kind: 'ask-butler'; question: string }
  /** The home chat of an orbel is to be opened. */
  | { kind: 'open-home'; homeSessionId: string; orbelId?: string }
