import type { CloudAuth } from '@/api/http/client-headers'
import type { AvatarState } from '@/api/media/avatar-state'
import type { UserRecord } from '@/client/account/auth-records'
import type { SplitSide } from '@/foundation/layout/split-layout'
import type { AskUserAnswer, AskUserRequest } from '@/foundation/records/chat-records'

/** What the shell tells the chat screen, and hears from it. */
export interface LocalChatScreenProps {
  user: UserRecord | null
  userAvatar: AvatarState | null
  /** The drawer with the chats over a conversation. */
  showSessions: boolean
  setShowSessions: (open: boolean) => void
  showChatPanel: boolean
  setShowChatPanel: (open: boolean) => void
  /** Where there is room beside a conversation: what stands there. */
  beside: { side: SplitSide; setSide: (side: SplitSide) => void } | null
  selectedId: string | null
  setSelectedId: (sessionId: string | null) => void
  /** For the title bar, whenever one of it changes. */
  onShow: (chat: { title?: string | null; orbelId?: string | null; isCloud?: boolean }) => void
  onOpenVaultFile: (path: string) => void
  /** Whether a conversation covers the chat home. */
  inChat: boolean
  setInChat: (inChat: boolean) => void
  /** Switch between home and conversation without animation. */
  stackInstant: boolean
  onOpenFullSessionList?: () => void
  pendingAskUser: AskUserRequest[]
  onRespondAskUser: (
    requestId: string,
    answers: AskUserAnswer[],
    cancelled?: boolean,
  ) => Promise<void>
  /** What other parts of the app have asked for. */
  requests: readonly ChatRequest[]
  onRequestTaken: (request: ChatRequest) => void
  /** For watching the desktop of an orbel; null when signed out. */
  desktopViewAuth: CloudAuth | null
  onOpenOrbelDetails: (orbelId: string) => void
}

/** What other parts of the app ask of the chat screen. Each is carried out once, then forgotten. */
export type ChatRequest =
  /** Text for the composer of a chat that was just made. */
  | { kind: 'draft'; sessionId: string; text: string }
  | { kind: 'ask-butler'; question: string }
  /** The home chat of an orbel is to be opened. */
  | { kind: 'open-home'; homeSessionId: string; orbelId?: string }
