import type { SplitSide } from '@/foundation/layout/split-layout'

/** What the shell tells the chat screen, and hears from it. */
export interface LocalChatScreenProps {
  /** The drawer with the chats over a conversation. */
  showSessions: boolean
  setShowSessions: (open: boolean) => void
  showChatPanel: boolean
  setShowChatPanel: (open: boolean) => void
  /** Where there is room beside a conversation: what stands there. */
  beside: { side: SplitSide; setSide: (side: SplitSide) => void } | null
  selectedId: string | null
  setSelectedId: (sessionId: string | null) => void
  onOpenVaultFile: (path: string) => void
  /** Whether a conversation covers the chat home. */
  inChat: boolean
  setInChat: (inChat: boolean) => void
  /** Switch between home and conversation without animation. */
  stackInstant: boolean
  /** Leaves the conversation for the chat home, at once. */
  onOpenFullSessionList: () => void
  /** What other parts of the app have asked for. */
  requests: readonly ChatRequest[]
  onRequestTaken: (request: ChatRequest) => void
  onOpenOrbelDetails: (orbelId: string) => void
}

/** What other parts of the app ask of the chat screen. Each is carried out once, then forgotten. */
export type ChatRequest =
  /** Text for the composer of a chat that was just made. */
  | { kind: 'draft'; sessionId: string; text: string }
  | { kind: 'ask-butler'; question: string }
  /** The home chat of an orbel is to be opened. */
  | { kind: 'open-home'; homeSessionId: string; orbelId?: string }
