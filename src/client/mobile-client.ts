import type { Credentials } from '@/platform/credentials/credentials'
import { type AccountDeletionMembers, accountDeletionMembers } from './account/account-deletion'
import { type AccountRefreshMembers, accountRefreshMembers } from './account/account-refresh'
import { type AccountServerMembers, accountServerMembers } from './account/account-server'
import { type AuthStateMembers, authStateMembers } from './account/auth-state'
import { type CreditGrantMembers, creditGrantMembers } from './account/credit-grants'
import {
  type DeviceRegistrationMembers,
  deviceRegistrationMembers,
} from './account/device-registration'
import { type FeedbackMembers, feedbackMembers } from './account/feedback'
import { type OwnAvatarMembers, ownAvatarMembers } from './account/own-avatar'
import { type ProfileBindingMembers, profileBindingMembers } from './account/profile-binding'
import { type RegistrationMembers, registrationMembers } from './account/registration'
import { type SignInMembers, signInMembers } from './account/sign-in'
import { type AgentQuestionMembers, agentQuestionMembers } from './agents/agent-questions'
import { type ChatInteractionMembers, chatInteractionMembers } from './agents/chat-interactions'
import { type CloudArtifactMembers, cloudArtifactMembers } from './agents/cloud-artifacts'
import { type CloudJobMembers, cloudJobMembers } from './agents/cloud-jobs'
import { type MessageReactionMembers, messageReactionMembers } from './agents/message-reactions'
import { type PermissionMembers, permissionMembers } from './agents/permissions'
import { type ReminderMembers, reminderMembers } from './agents/reminders'
import { type AppStateMembers, appStateMembers } from './app-state'
import type { ClientApi, DesktopOnlyMembers } from './client-api'
import { type ClientFields, createClientFields } from './client-fields'
import { type ChatNotifyMembers, chatNotifyMembers } from './cloud-chat/chat-notify'
import { type CloudDeletionMembers, cloudDeletionMembers } from './cloud-chat/cloud-deletions'
import { type CloudRegistryMembers, cloudRegistryMembers } from './cloud-chat/cloud-registry'
import {
  type CloudSessionSyncMembers,
  cloudSessionSyncMembers,
} from './cloud-chat/cloud-session-sync'
import { type CloudSyncApplyMembers, cloudSyncApplyMembers } from './cloud-chat/cloud-sync-apply'
import { type LastWordsMembers, lastWordsMembers } from './cloud-chat/last-words-loading'
import { type ServerStandingMembers, serverStandingMembers } from './cloud-chat/server-standing'
import { type CloudSendMembers, cloudSendMembers } from './cloud-turn/cloud-send'
import { type CloudTurnApplyMembers, cloudTurnApplyMembers } from './cloud-turn/cloud-turn-apply'
import { type CloudTurnStreamMembers, cloudTurnStreamMembers } from './cloud-turn/cloud-turn-stream'
import { type FailedSendMembers, failedSendMembers } from './cloud-turn/failed-sends'
import { type ChatTitleMembers, chatTitleMembers } from './local-turn/chat-titles'
import { type DiagnosticEventMembers, diagnosticEventMembers } from './local-turn/diagnostic-events'
import { type LocalTurnLoopMembers, localTurnLoopMembers } from './local-turn/local-turn-loop'
import { type LocalTurnSendMembers, localTurnSendMembers } from './local-turn/local-turn-send'
import {
  type ReplayPreparationMembers,
  replayPreparationMembers,
} from './local-turn/replay-preparation'
import { type LlmSessionMembers, llmSessionMembers } from './model-call/llm-session'
import { type OpenOutsideMembers, openOutsideMembers } from './notes/open-outside'
import { type VaultListingMembers, vaultListingMembers } from './notes/vault-listing'
import { type VaultMoveMembers, vaultMoveMembers } from './notes/vault-move'
import { type VaultReadingMembers, vaultReadingMembers } from './notes/vault-reading'
import { type VaultRenameMembers, vaultRenameMembers } from './notes/vault-rename'
import { type VaultSearchMembers, vaultSearchMembers } from './notes/vault-search'
import { type VaultSyncMembers, vaultSyncMembers } from './notes/vault-sync'
import { type VaultWritingMembers, vaultWritingMembers } from './notes/vault-writing'
import { type CloudOrbelMembers, cloudOrbelMembers } from './orbels/cloud-orbels'
import { type MemoryCardMembers, memoryCardMembers } from './orbels/memory-cards'
import { type OrbelConnectorMembers, orbelConnectorMembers } from './orbels/orbel-connectors'
import { type OrbelLifecycleMembers, orbelLifecycleMembers } from './orbels/orbel-lifecycle'
import { type AvatarUrlMembers, avatarUrlMembers } from './services/avatar-urls'
import { type BrowserEgressMembers, browserEgressMembers } from './services/browser-egress'
import { type ChatImageCacheMembers, chatImageCacheMembers } from './services/chat-image-cache'
import { type DesktopNoteStubMembers, desktopNoteStubMembers } from './services/desktop-note-stubs'
import { type DesktopStubMembers, desktopStubMembers } from './services/desktop-stubs'
import { type MiniprogHostMembers, miniprogHostMembers } from './services/miniprog-host'
import { type SecretMembers, secretMembers } from './services/secrets'
import {
  type MemoryPressureMembers,
  memoryPressureMembers,
} from './session-storage/memory-pressure'
import { type SessionStoreMembers, sessionStoreMembers } from './session-storage/session-store'
import { type ChatPreferenceMembers, chatPreferenceMembers } from './sessions/chat-preferences'
import { type OrbelHomeChatMembers, orbelHomeChatMembers } from './sessions/orbel-home-chats'
import { type SessionLabelMembers, sessionLabelMembers } from './sessions/session-labels'
import { type SessionLifecycleMembers, sessionLifecycleMembers } from './sessions/session-lifecycle'
import {
  type SessionProjectionMembers,
  sessionProjectionMembers,
} from './sessions/session-projections'
import { type SessionWorkspaceMembers, sessionWorkspaceMembers } from './sessions/session-workspace'
import { type ShareForkMembers, shareForkMembers } from './sessions/share-forks'
import { type AppearanceMembers, appearanceMembers } from './settings/appearance'
import { type CloudChatHintMembers, cloudChatHintMembers } from './settings/cloud-chat-hints'
import { type SpeechQuotaMembers, speechQuotaMembers } from './settings/speech-quota'
import { type UserSettingsMembers, userSettingsMembers } from './settings/user-settings'
import { type StartUpMembers, startClient, startUpMembers } from './start-up'
import { type FreeChatMembers, freeChatMembers } from './turns/free-chat'
import { type SessionRewindMembers, sessionRewindMembers } from './turns/session-rewind'
import { type TurnControlMembers, turnControlMembers } from './turns/turn-control'
import { type TurnRegistryMembers, turnRegistryMembers } from './turns/turn-registry'

/** Every module's members; the client's own state stands in client-fields.ts. */
export interface ClientMembers
  extends StartUpMembers,
    AppStateMembers,
    // account
    AuthStateMembers,
    AccountServerMembers,
    DeviceRegistrationMembers,
    SignInMembers,
    RegistrationMembers,
    AccountRefreshMembers,
    OwnAvatarMembers,
    AccountDeletionMembers,
    CreditGrantMembers,
    FeedbackMembers,
    ProfileBindingMembers,
    // settings
    AppearanceMembers,
    UserSettingsMembers,
    CloudChatHintMembers,
    SpeechQuotaMembers,
    // sessions
    SessionStoreMembers,
    ChatPreferenceMembers,
    SessionProjectionMembers,
    SessionLifecycleMembers,
    SessionLabelMembers,
    SessionWorkspaceMembers,
    MemoryPressureMembers,
    OrbelHomeChatMembers,
    ShareForkMembers,
    // cloud chats
    CloudSendMembers,
    FailedSendMembers,
    CloudTurnStreamMembers,
    CloudTurnApplyMembers,
    CloudSyncApplyMembers,
    CloudSessionSyncMembers,
    CloudDeletionMembers,
    ServerStandingMembers,
    CloudRegistryMembers,
    ChatNotifyMembers,
    LastWordsMembers,
    // turns of any chat
    TurnRegistryMembers,
    TurnControlMembers,
    SessionRewindMembers,
    FreeChatMembers,
    // local turns
    LocalTurnSendMembers,
    LocalTurnLoopMembers,
    ReplayPreparationMembers,
    DiagnosticEventMembers,
    LlmSessionMembers,
    ChatTitleMembers,
    // notes
    VaultListingMembers,
    VaultReadingMembers,
    VaultWritingMembers,
    VaultRenameMembers,
    VaultMoveMembers,
    VaultSearchMembers,
    VaultSyncMembers,
    OpenOutsideMembers,
    // agents
    ChatInteractionMembers,
    AgentQuestionMembers,
    PermissionMembers,
    CloudArtifactMembers,
    CloudJobMembers,
    MessageReactionMembers,
    ReminderMembers,
    // orbels
    CloudOrbelMembers,
    OrbelLifecycleMembers,
    OrbelConnectorMembers,
    MemoryCardMembers,
    // services
    SecretMembers,
    BrowserEgressMembers,
    AvatarUrlMembers,
    ChatImageCacheMembers,
    MiniprogHostMembers,
    DesktopStubMembers,
    DesktopNoteStubMembers {}

export interface MobileClient extends ClientFields, ClientMembers, DesktopOnlyMembers {}

/**
 * The one client service object. The screens call its members; each module of members says in its
 * parameter which others it uses. Nothing runs before startClient.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the members are assigned below, all of them by type
export class MobileClient implements ClientApi {
  constructor(credentials: Credentials) {
    Object.assign(this, createClientFields(this, credentials))
    const members: ClientMembers = {
      ...startUpMembers(this),
      ...appStateMembers(this),
      ...authStateMembers(this),
      ...accountServerMembers(this),
      ...deviceRegistrationMembers(this),
      ...signInMembers(this),
      ...registrationMembers(this),
      ...accountRefreshMembers(this),
      ...ownAvatarMembers(this),
      ...accountDeletionMembers(this),
      ...creditGrantMembers(this),
      ...feedbackMembers(this),
      ...profileBindingMembers(this),
      ...appearanceMembers(this),
      ...userSettingsMembers(this),
      ...cloudChatHintMembers(this),
      ...speechQuotaMembers(this),
      ...sessionStoreMembers(this),
      ...chatPreferenceMembers(this),
      ...sessionProjectionMembers(this),
      ...sessionLifecycleMembers(this),
      ...sessionLabelMembers(this),
      ...sessionWorkspaceMembers(this),
      ...memoryPressureMembers(this),
      ...orbelHomeChatMembers(this),
      ...shareForkMembers(this),
      ...cloudSendMembers(this),
      ...failedSendMembers(this),
      ...cloudTurnStreamMembers(this),
      ...cloudTurnApplyMembers(this),
      ...cloudSyncApplyMembers(this),
      ...cloudSessionSyncMembers(this),
      ...cloudDeletionMembers(this),
      ...serverStandingMembers(this),
      ...cloudRegistryMembers(this),
      ...chatNotifyMembers(this),
      ...lastWordsMembers(this),
      ...turnRegistryMembers(this),
      ...turnControlMembers(this),
      ...sessionRewindMembers(this),
      ...freeChatMembers(this),
      ...localTurnSendMembers(this),
      ...localTurnLoopMembers(this),
      ...replayPreparationMembers(this),
      ...diagnosticEventMembers(this),
      ...llmSessionMembers(this),
      ...chatTitleMembers(this),
      ...vaultListingMembers(this),
      ...vaultReadingMembers(this),
      ...this.noteChanges.follow(vaultWritingMembers(this)),
      ...this.noteChanges.follow(vaultRenameMembers(this)),
      ...this.noteChanges.follow(vaultMoveMembers(this)),
      ...vaultSearchMembers(this),
      ...vaultSyncMembers(this),
      ...openOutsideMembers(this),
      ...chatInteractionMembers(this),
      ...agentQuestionMembers(this),
      ...permissionMembers(this),
      ...cloudArtifactMembers(this),
      ...cloudJobMembers(this),
      ...messageReactionMembers(this),
      ...reminderMembers(this),
      ...cloudOrbelMembers(this),
      ...orbelLifecycleMembers(this),
      ...orbelConnectorMembers(this),
      ...memoryCardMembers(this),
      ...secretMembers(this),
      ...browserEgressMembers(this),
      ...avatarUrlMembers(this),
      ...chatImageCacheMembers,
      ...miniprogHostMembers(this),
      ...desktopStubMembers(this),
      ...desktopNoteStubMembers(this),
    }
    Object.assign(this, members)
    startClient(this)
  }
}
