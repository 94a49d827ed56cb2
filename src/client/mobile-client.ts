import { createImConnectorsFacade, type ImConnectorsFacade } from '@/api/connectors/im-connectors'
import { nativeFetch } from '@/api/http/native-http'
import { clearMediaImageCache, getMediaImageCacheStats } from '@/api/media/media-image-cache'
import { AskUserStore } from '@/engine/ask-user-store'
import { McpClient } from '@/engine/mcp-client'
import { PermissionStore } from '@/engine/permission-store'
import type { Credentials } from '@/platform/credentials/credentials'
import { VaultFileSystem } from '@/vault/files/vault-file-system'
import { SyncManager } from '@/vault/sync/manager'
import { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import { Account } from './account/account'
import { type AccountDeletionMembers, accountDeletionMembers } from './account/deletion'
import { type OwnAvatarMembers, ownAvatarMembers } from './account/own-avatar'
import { type ProfileBindingMembers, profileBinding } from './account/profile-binding'
import { type AccountRefreshMembers, accountRefreshMembers } from './account/refresh'
import { type RegistrationMembers, registrationMembers } from './account/registration'
import { type ServerInfoMembers, serverInfoMembers } from './account/server-info'
import { type SignInMembers, signInMembers } from './account/sign-in'
import { type AgentQuestionMembers, agentQuestionMembers } from './agents/agent-questions'
import { type ChatInteractionMembers, chatInteractionMembers } from './agents/chat-interactions'
import { type CloudArtifactMembers, cloudArtifacts } from './agents/cloud-artifacts'
import { CloudQuestions } from './agents/cloud-questions'
import { Reminders } from './agents/reminders'
import { backgroundTurns, beginAppLife } from './app-life'
import { type ChatPreferenceMembers, chatPreferenceMembers } from './chat-actions/chat-preferences'
import { freeChat as openFreeChat } from './chat-actions/free-chat'
import { type FreeChatDebt, freeChatDebt } from './chat-actions/free-chat-debt'
import { type OrbelHomeChatMembers, orbelHomeChatMembers } from './chat-actions/orbel-home-chats'
import {
  type SessionLifecycleMembers,
  sessionLifecycleMembers,
} from './chat-actions/session-lifecycle'
import { type SessionListMembers, sessionListMembers } from './chat-actions/session-list'
import { type SessionRewindMembers, sessionRewindMembers } from './chat-actions/session-rewind'
import {
  type SessionWorkspaceMembers,
  sessionWorkspaceMembers,
} from './chat-actions/session-workspace'
import { type ShareForkMembers, shareForkMembers } from './chat-actions/share-forks'
import { type TurnControlMembers, turnControlMembers } from './chat-actions/turn-control'
import { ChatBook } from './chats/chat-book'
import { SessionDetails } from './chats/session-details'
import type { SessionStorageDiagnostics } from './chats/session-records'
import { sessionWorkspaceRoot } from './chats/session-workspace-paths'
import { ChatNews } from './cloud-chat/chat-notify'
import { chatRegistry } from './cloud-chat/chat-registry'
import { type ChatSync, chatSync } from './cloud-chat/chat-sync'
import { CloudDeletions } from './cloud-chat/cloud-deletions'
import { GoneChats } from './cloud-chat/gone-chats'
import { type LastWordsMembers, lastWordsMembers } from './cloud-chat/last-words-loading'
import { ServerListing } from './cloud-chat/server-listing'
import { type MemoryPressureReason, TranscriptMemory } from './cloud-chat/transcript-memory'
import { cloudSend } from './cloud-turn/cloud-send'
import { type FailedSendMembers, failedSendMembers } from './cloud-turn/failed-sends'
import { turnEvents } from './cloud-turn/turn-events'
import { TurnStops } from './cloud-turn/turn-stops'
import { TurnStreams } from './cloud-turn/turn-streams'
import {
  type DesktopNoteStubMembers,
  type DesktopStubMembers,
  desktopNoteStubMembers,
  desktopStubMembers,
} from './desktop-stubs'
import { ChatLog } from './local-turn/chat-log'
import { localSend } from './local-turn/turn-start'
import { LlmSessions } from './model-call/llm-session'
import { type OpenOutsideMembers, openOutsideMembers } from './notes/open-outside'
import { Vault, type VaultSyncMembers, vaultSyncMembers } from './notes/vault'
import { type VaultListingMembers, vaultListingMembers } from './notes/vault-listing'
import { type VaultMoveMembers, vaultMoveMembers } from './notes/vault-move'
import { type VaultReadingMembers, vaultReadingMembers } from './notes/vault-reading'
import { type VaultRenameMembers, vaultRenameMembers } from './notes/vault-rename'
import { type VaultSearchMembers, vaultSearchMembers } from './notes/vault-search'
import { agentNotes, type VaultWritingMembers, vaultWritingMembers } from './notes/vault-writing'
import { type CloudOrbelMembers, cloudOrbelMembers } from './orbels/cloud-orbels'
import { type MemoryCardMembers, memoryCardMembers } from './orbels/memory-cards'
import { type OrbelLifecycleMembers, orbelLifecycleMembers } from './orbels/orbel-lifecycle'
import { OrbelRoster } from './orbels/orbel-roster'
import { type AvatarUrlMembers, avatarUrlMembers } from './services/avatar-urls'
import { type BrowserEgressMembers, browserEgressMembers } from './services/browser-egress'
import { type CreditGrantMembers, creditGrantMembers } from './services/credit-grants'
import { type FeedbackMembers, feedbackMembers } from './services/feedback'
import { type MiniprogHostMembers, miniprogHostMembers } from './services/miniprog-host'
import { type SecretMembers, secretMembers } from './services/secrets'
import { type AppearanceMembers, appearance as openAppearance } from './settings/appearance'
import { type CloudChatHintMembers, cloudChatHintMembers } from './settings/cloud-chat-hints'
import { type SpeechQuotaMembers, speechQuotaMembers } from './settings/speech-quota'
import { type UserSettingsMembers, userSettings } from './settings/user-settings'
import { RunningTurns } from './turns/running-turns'
import { type FreeChat, type SendChat, sendInChat } from './turns/send-chat'

/** A phone has none of these: the screens look for them before they offer what needs them. */
type DesktopOnlyName =
  | 'setBrowserEgressDevice'
  | 'getOrbelDetails'
  | 'startOrbelNap'
  | 'startOrbelDreaming'
  | 'cancelOrbelMemoryActivity'
  | 'readOrbelMemoryFile'
  | 'resolveLocalOrbelMemoryCards'
  | 'listOrbelInProgressIdentities'
  | 'miniprogTrial'
  | 'miniprogLocalCall'
  | 'miniprogLocalJobRuns'
  | 'miniprogWebLogin'
  | 'miniprogExportPackage'

type DesktopOnlyMembers = { [Name in DesktopOnlyName]?: (...input: unknown[]) => Promise<unknown> }

/** What single owners offer to the screens without a module of their own. */
interface OwnerMembers {
  /** For the notes' own screens, which hold texts that are not written yet. */
  syncManager: SyncManager
  /** Holds a folder for each chat, on whatever computer it runs. */
  workspaceFS: VaultFileSystem
  imConnectors: ImConnectorsFacade
  sendChat: SendChat
  isSessionTurnActive: RunningTurns['isRunning']
  onChatStream: RunningTurns['onEvent']
  onReminderOpen: Reminders['members']['onReminderOpen']
  /** A chat was deleted elsewhere, with a message in it that was never sent. */
  onUnsentWords: GoneChats['onUnsentWords']
  /** Asks cheaply whether an open chat changed; null when there is nothing new to show. */
  pollCloudSession: ChatSync['poll']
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
  /** The pictures of cloud chats that are kept for showing them offline. */
  getChatMediaImageCacheStats: typeof getMediaImageCacheStats
  clearChatMediaImageCache: typeof clearMediaImageCache
  getSessionStorageDiagnostics(): SessionStorageDiagnostics & { sessionCount: number }
  /** Saves the notes being edited, and ends when all that waits to be written is in its file. */
  finishWriting(): Promise<void>
}

/** All that the screens may call. */
export interface MobileClient
  extends AccountRefreshMembers,
    ServerInfoMembers,
    SignInMembers,
    RegistrationMembers,
    ProfileBindingMembers,
    OwnAvatarMembers,
    AccountDeletionMembers,
    CreditGrantMembers,
    FeedbackMembers,
    AppearanceMembers,
    UserSettingsMembers,
    CloudChatHintMembers,
    SpeechQuotaMembers,
    // chats
    OwnerMembers,
    SessionListMembers,
    SessionLifecycleMembers,
    ChatPreferenceMembers,
    SessionWorkspaceMembers,
    OrbelHomeChatMembers,
    ShareForkMembers,
    LastWordsMembers,
    // turns
    TurnControlMembers,
    SessionRewindMembers,
    FailedSendMembers,
    Pick<FreeChat['members'], keyof FreeChat['members']>,
    Pick<FreeChatDebt['members'], keyof FreeChatDebt['members']>,
    // agents
    ChatInteractionMembers,
    AgentQuestionMembers,
    CloudArtifactMembers,
    // notes
    VaultListingMembers,
    VaultReadingMembers,
    VaultWritingMembers,
    VaultRenameMembers,
    VaultMoveMembers,
    VaultSearchMembers,
    VaultSyncMembers,
    OpenOutsideMembers,
    // orbels
    CloudOrbelMembers,
    OrbelLifecycleMembers,
    MemoryCardMembers,
    // services
    SecretMembers,
    BrowserEgressMembers,
    AvatarUrlMembers,
    MiniprogHostMembers,
    // what only the desktop app does
    DesktopStubMembers,
    DesktopNoteStubMembers,
    DesktopOnlyMembers {}

/**
 * Builds the client for the account of the last run. Each part gets those that it uses, so the
 * order says who stands on whom. The screens get `client`; the parts behind it are for tests.
 */
export function openClient(credentials: Credentials) {
  const account = new Account(credentials)
  const appearance = openAppearance(account)
  const settings = userSettings(account)
  const permissionStore = new PermissionStore()
  const askUserStore = new AskUserStore()
  const mcpClient = new McpClient(account.signInServerUrl(), '', nativeFetch)

  const vault = new Vault(account, new SyncManager(account.environment))
  const notes = agentNotes(vault)
  const noteListing = vaultListingMembers(vault)

  const chats = new ChatBook(() => account.profileId)
  const turns = new RunningTurns(chats)
  const workspaces = new VaultFileSystem(account.environment, 'workspace')
  const files = new CloudWorkspaceMirror({
    workspaceFS: workspaces,
    sessionWorkspaceRoot,
    getAuth: () => account.cloudAuth(),
    onArtifactsChanged(chatId) {
      const chat = chats.get(chatId)
      if (chat) chats.announce(chat)
    },
  })
  const details = new SessionDetails(chats, files)
  const memory = new TranscriptMemory(chats, turns, files)
  const sessionList = sessionListMembers({ account, chats, details, turns })
  const { getAgentBootstrap } = sessionList

  const listing = new ServerListing(turns)
  const questions = new CloudQuestions(chats, askUserStore)
  const gone = new GoneChats(chats)
  const sync = chatSync({ account, chats, details, turns, questions, files, gone })
  const deletions = new CloudDeletions(account, chats)
  const registry = chatRegistry({
    ...{ account, chats, turns, memory, listing, deletions, gone, sync },
  })
  chats.onLoaded(() => {
    registry.mergeDuplicates()
    memory.restart()
  })

  const artifacts = cloudArtifacts({ account, chats, turns, files })
  const takeFiles = artifacts.take
  const receive = turnEvents({ chats, details, turns, questions, registry, takeFiles })
  const streams = new TurnStreams({ account, chats, turns, sync, receive })
  const stops = new TurnStops({ account, chats, turns, sync })

  const refresh = accountRefreshMembers(account, () => void registry.resumeTurns())
  const { refreshUserData } = refresh
  const lifecycle = sessionLifecycleMembers({
    ...{ account, settings, chats, details, turns, memory, workspaces, files },
    ...{ listing, deletions, sync, registry, getAgentBootstrap },
  })
  const { getSession } = lifecycle
  const chatWorkspaces = sessionWorkspaceMembers(chats, workspaces, files, getSession)
  const { ensureSessionWorkspace } = chatWorkspaces

  const freeChat = openFreeChat({ account, chats, details, settings, sync })
  const llmSessions = new LlmSessions(account, chats)
  const log = new ChatLog(account.environment, chats)
  const sendChat = sendInChat(chats, {
    toServer: cloudSend({ account, appearance, chats, details, turns, sync, freeChat }),
    toLocalAgent: localSend({
      ...{ account, settings, chats, details, turns, freeChat, vault, notes, workspaces, log },
      ...{ permissionStore, askUserStore, mcpClient, llmSessions, ensureSessionWorkspace },
      refreshUserData,
      onEnded: (chatId) => debt.repayNext(chatId),
    }),
  })
  const control = turnControlMembers({
    ...{ chats, details, turns, sync, stops, askUserStore, sendChat },
  })
  const { stopChat } = control
  const debt = freeChatDebt({ chats, details, turns, freeChat, sync, sendChat, stopChat })

  const reminders = new Reminders(appearance)
  const news = new ChatNews({
    ...{ account, chats, turns, memory, sync, registry },
    onUpdate: (update) => reminders.show(update),
    onAuthRejected: () => void refreshUserData(),
  })
  const profile = profileBinding({
    ...{ account, chats, appearance, settings, permissionStore, vault, workspaces },
  })

  async function finishWriting(): Promise<void> {
    await vault.files.unsavedTexts
      .save()
      .catch((error) => console.error('[vault] A note could not be saved:', error))
    // A reply that an agent of this device still writes is nowhere else.
    if (turns.hasLocalTurns()) chats.save()
    await chats.whenSaved()
  }

  async function endWork(): Promise<void> {
    turns.endAll()
    streams.closeAll()
    for (const { id } of permissionStore.getSummary().pendingRequests) {
      permissionStore.respond(id, 'deny')
    }
    for (const { sessionId } of askUserStore.getSummary().pendingRequests) {
      askUserStore.cancelSession(sessionId)
    }
    await finishWriting()
  }

  const roster = new OrbelRoster(account, appearance)
  const homes = orbelHomeChatMembers(account, chats, details, lifecycle)
  const outside = openOutsideMembers(account, vault, workspaces, ensureSessionWorkspace)

  const client: MobileClient = {
    ...refresh,
    ...serverInfoMembers(account),
    ...signInMembers({
      ...{ account, vault, mcpClient, endWork, finishWriting },
      bindProfile: profile.bind,
      onSignedIn: () => void registry.resumeTurns(true),
    }),
    ...registrationMembers(account),
    ...profile.members,
    ...ownAvatarMembers(account),
    ...accountDeletionMembers(account),
    ...creditGrantMembers(account, refreshUserData),
    ...feedbackMembers(account),
    ...appearance.members,
    ...settings.members,
    ...cloudChatHintMembers(chats),
    ...speechQuotaMembers(account),

    ...sessionList,
    ...lifecycle,
    ...chatPreferenceMembers({ account, chats, details, llmSessions, getAgentBootstrap }),
    ...chatWorkspaces,
    workspaceFS: workspaces,
    ...homes,
    ...shareForkMembers(account, lifecycle),
    ...lastWordsMembers({ account, chats, turns, listing, sync }),
    onUnsentWords: gone.onUnsentWords,
    pollCloudSession: sync.poll,
    loadOlderMessages: sync.loadOlder,
    async listCloudSessions() {
      if (!(await registry.ensureFresh())) throw new Error('The chats could not be listed.')
    },
    setFocusedCloudSessionId: (sessionId) => news.focus(sessionId),
    releaseMemoryPressure: (reason) => memory.release(reason),
    getSessionStorageDiagnostics: () => ({
      sessionCount: chats.all().length,
      ...chats.diagnostics,
      ...registry.lastRecovery(),
    }),
    finishWriting,

    sendChat,
    isSessionTurnActive: (sessionId) => turns.isRunning(sessionId),
    onChatStream: turns.onEvent,
    ...control,
    ...sessionRewindMembers({
      ...{ account, chats, details, turns, sync, log },
    }),
    ...failedSendMembers({ chats, details, turns, sync, sendChat }),
    ...freeChat.members,
    ...debt.members,

    ...chatInteractionMembers({ account, chats, details, questions, sync }),
    ...agentQuestionMembers(account, askUserStore, permissionStore),
    ...artifacts.members,
    ...reminders.members,

    ...noteListing,
    ...vaultReadingMembers(vault),
    ...vaultWritingMembers(vault),
    ...vaultRenameMembers(vault),
    ...vaultMoveMembers(vault),
    ...vaultSearchMembers(vault, noteListing),
    ...vaultSyncMembers(vault),
    ...outside,
    syncManager: vault.sync,

    ...cloudOrbelMembers(account, appearance, roster),
    ...orbelLifecycleMembers(account, chats, appearance, roster, homes),
    ...memoryCardMembers(account, chats),
    imConnectors: createImConnectorsFacade(() => account.requireCloudAuth()),

    ...secretMembers(account),
    ...browserEgressMembers(account),
    ...avatarUrlMembers(account),
    getChatMediaImageCacheStats: getMediaImageCacheStats,
    clearChatMediaImageCache: clearMediaImageCache,
    ...miniprogHostMembers(account, outside),

    ...desktopStubMembers(getAgentBootstrap),
    ...desktopNoteStubMembers(noteListing),
  }

  const background = backgroundTurns(turns, registry, debt)
  beginAppLife({
    ...{ account, vault, mcpClient, registry, news, background, finishWriting, refreshUserData },
    bindProfile: profile.bind,
  })
  return {
    ...{ client, account, chats, turns, vault, workspaces, memory },
    ...{ sync, registry, streams, news, reminders, background },
  }
}

export type ClientParts = ReturnType<typeof openClient>
