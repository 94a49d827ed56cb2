import type { CloudAuth } from '@/api/http/client-headers'
import type { AvatarState } from '@/api/media/avatar-state'
import type { UserRecord } from '@/client/account/auth-records'
import type { SplitSide } from '@/foundation/layout/split-layout'
import type { AskUserAnswer, AskUserRequest } from '@/foundation/records/chat-records'
import type { ButlerAskRequest, CloudHomeOpenRequest, ComposerSeed } from '../chat-requests'

/** What the shell tells the chat screen, and hears from it. */
export interface LocalChatScreenProps {
  user: UserRecord | null
  userAvatar: AvatarState | null
  /** The drawer with the chats over a conversation. */
  showSessions: boolean
  setShowSessions: (open: boolean) => void
  showChatPanel: boolean
  setShowChatPanel: (open: boolean) => void
  split: boolean
  splitSide: SplitSide
  onSplitSideChange: (side: SplitSide) => void
  selectedId: string | null
  setSelectedId: (sessionId: string | null) => void
  onTitleChange: (title?: string) => void
  onChatOrbelChange: (orbel: { orbelId: string; host: 'cloud' } | null) => void
  onCloudSessionChange: (isCloud: boolean) => void
  onOpenVaultFile: (path: string) => void
  isAndroid: boolean
  /** Whether a conversation covers the chat home: the first pair on Android, the second elsewhere. */
  androidInChat: boolean
  setAndroidInChat: (inChat: boolean) => void
  iosInChat: boolean
  setIosInChat: (inChat: boolean) => void
  /** Switch between home and conversation without animation. */
  stackInstant: boolean
  onOpenFullSessionList?: () => void
  pendingAskUser: AskUserRequest[]
  onRespondAskUser: (
    requestId: string,
    answers: AskUserAnswer[],
    cancelled?: boolean,
  ) => Promise<void>
  composerSeed: ComposerSeed | null
  onComposerSeedConsumed: () => void
  butlerAsk: ButlerAskRequest | null
  onButlerAskConsumed: () => void
  cloudHomeOpen: CloudHomeOpenRequest | null
  onCloudHomeOpenConsumed: () => void
  /** For watching the desktop of an orbel; null when signed out. */
  desktopViewAuth: CloudAuth | null
  onOpenOrbelDetails: (orbelId: string) => void
}
