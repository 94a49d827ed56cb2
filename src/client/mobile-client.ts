import type { clearMediaImageCache, getMediaImageCacheStats } from '@/api/media/media-image-cache'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import type { AccountDeletionMembers } from './account/deletion'
import type { OwnAvatarMembers } from './account/own-avatar'
import type { ProfileBindingMembers } from './account/profile-binding'
import type { AccountRefreshMembers } from './account/refresh'
import type { RegistrationMembers } from './account/registration'
import type { ServerInfoMembers } from './account/server-info'
import type { SignInMembers } from './account/sign-in'
import type { AgentQuestionMembers } from './agents/agent-questions'
import type { ChatInteractionMembers } from './agents/chat-interactions'
import type { CloudArtifactMembers } from './agents/cloud-artifacts'
import type { Reminders } from './agents/reminders'
import type { ChatPreferenceMembers } from './chat-actions/chat-preferences'
import type { FreeChatDebtMembers } from './chat-actions/free-chat-debt'
import type { OrbelHomeChatMembers } from './chat-actions/orbel-home-chats'
import type { SessionLifecycleMembers } from './chat-actions/session-lifecycle'
import type { SessionListMembers } from './chat-actions/session-list'
import type { SessionRewindMembers } from './chat-actions/session-rewind'
import type { SessionWorkspaceMembers } from './chat-actions/session-workspace'
import type { ShareForkMembers } from './chat-actions/share-forks'
import type { TurnControlMembers } from './chat-actions/turn-control'
import type { ChatBook } from './chats/chat-book'
import type { SessionStorageDiagnostics } from './chats/session-records'
import type { ChatSync } from './cloud-chat/chat-sync'
import type { GoneChats } from './cloud-chat/gone-chats'
import type { LastWordsMembers } from './cloud-chat/last-words-loading'
import type { MemoryPressureReason } from './cloud-chat/transcript-memory'
import type { FailedSendMembers } from './cloud-turn/failed-sends'
import type {
  DesktopNoteStubMembers,
  DesktopOnlyMembers,
  DesktopStubMembers,
} from './desktop-stubs'
import type { NoteMembers } from './notes/note-members'
import type { OpenOutsideMembers } from './notes/open-outside'
import type { OrbelMembers } from './orbels/orbel-members'
import type { ServiceMembers } from './services/service-members'
import type { AppearanceMembers } from './settings/appearance'
import type { CloudChatHintMembers } from './settings/cloud-chat-hints'
import type { SpeechQuotaMembers } from './settings/speech-quota'
import type { UserSettingsMembers } from './settings/user-settings'
import type { RunningTurns } from './turns/running-turns'
import type { FreeChatMembers, SendChat } from './turns/send-chat'

/** All that the screens may call. Each group of members stands with the code that does it. */
export interface MobileClient
  extends AccountRefreshMembers,
    ServerInfoMembers,
    SignInMembers,
    RegistrationMembers,
    ProfileBindingMembers,
    OwnAvatarMembers,
    AccountDeletionMembers,
    ServiceMembers,
    // what the user sets
    AppearanceMembers,
    UserSettingsMembers,
    CloudChatHintMembers,
    SpeechQuotaMembers,
    // chats
    SessionListMembers,
    SessionLifecycleMembers,
    ChatPreferenceMembers,
    SessionWorkspaceMembers,
    OrbelHomeChatMembers,
    ShareForkMembers,
    LastWordsMembers,
    // messages and their replies
    TurnControlMembers,
    SessionRewindMembers,
    FailedSendMembers,
    FreeChatMembers,
    FreeChatDebtMembers,
    // what agents ask for, and what they make
    ChatInteractionMembers,
    AgentQuestionMembers,
    CloudArtifactMembers,
    // notes, orbels
    NoteMembers,
    OpenOutsideMembers,
    OrbelMembers,
    // what only the desktop app does
    DesktopStubMembers,
    DesktopNoteStubMembers,
    DesktopOnlyMembers {
  sendChat: SendChat
  /** The chats that reply, and how far each reply is. */
  runningTurns: RunningTurns['store']
  isSessionTurnActive: RunningTurns['isRunning']
  onChatStream: RunningTurns['onEvent']
  onReminderOpen: Reminders['onReminderOpen']
  /** A chat was deleted elsewhere, with a message in it that was never sent. */
  onUnsentWords: GoneChats['onUnsentWords']
  /** A chat was deleted elsewhere, and nothing was lost with it. */
  onChatGone: GoneChats['onChatGone']
  /** Asks cheaply whether an open chat changed; null when there is nothing new to show. */
  pollCloudSession: ChatSync['poll']
  /** Loads what the server has of a cloud chat, and tells whether it could be asked. Never rejects. */
  refreshCloudSession: ChatSync['refresh']
  /** Adds the page before the oldest message held; null when there is none. */
  loadOlderMessages: ChatSync['loadOlder']
  /**
   * For a list that has nothing to show: lists the account's chats unless that was done just now.
   * Fails when the server could not be asked.
   */
  listCloudSessions(): Promise<void>
  /** The screen tells which chat it shows; null when it shows none. */
  setFocusedCloudSessionId(sessionId: string | null): void
  /** Slims the chats not used lately, and drops what the server can give again. */
  releaseMemoryPressure(reason?: MemoryPressureReason): void
  /** Holds a folder for each chat, on whatever computer it runs. */
  workspaceFS: VaultFileSystem
  /** The pictures of cloud chats that are kept for showing them offline. */
  getChatMediaImageCacheStats: typeof getMediaImageCacheStats
  clearChatMediaImageCache: typeof clearMediaImageCache
  getSessionStorageDiagnostics(): SessionStorageDiagnostics & { sessionCount: number }
  /** Saves the notes being edited, and ends when all that waits to be written is in its file. */
  finishWriting(): Promise<void>
  /** Ends when the chats are in their file as they are now. */
  whenChatsSaved: ChatBook['whenSaved']
}
