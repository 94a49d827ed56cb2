/*
 * Lists the state and services that belong to the client, and makes their first values. The
 * account comes first, because the chat book, the getters and several services read from it. What
 * the account owns is not copied: getters on the client read it each time. Everything else is
 * returned as one object. Services that need the client get functions that call it later, so they
 * can be made before the client is complete. Chat records and the workspace store are shared, not
 * held twice.
 */
import { ChatNotifyClient } from '@/api/chat/chat-notify-client'
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import { createImConnectorsFacade, type ImConnectorsFacade } from '@/api/connectors/im-connectors'
import { nativeFetch } from '@/api/http/native-http'
import { MiniprogHostApi } from '@/api/miniprog/miniprog-host-api'
import { ReminderDeduper } from '@/api/orbels/reminder-notifications'
import { AskUserStore } from '@/engine/ask-user-store'
import { DiagnosticLog } from '@/engine/diagnostics/diagnostic-log'
import { McpClient } from '@/engine/mcp-client'
import { PermissionStore } from '@/engine/permission-store'
import { APP_ENV } from '@/foundation/build-config'
import type { LocaleState } from '@/foundation/i18n/locale'
import type { ModelEntry } from '@/foundation/models/model-entries'
import type { ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import { Listeners, type Unsubscribe } from '@/foundation/state/listeners'
import { DEFAULT_COLOR_PALETTE } from '@/foundation/theme/palette'
import type { ThemeState } from '@/foundation/theme/theme'
import type { Credentials } from '@/platform/credentials/credentials'
import { VaultAccountManager, type VaultClaimState } from '@/vault/accounts/vault-account-manager'
import { type VaultDirUsage, VaultFileSystem } from '@/vault/files/vault-file-system'
import { SyncManager } from '@/vault/sync/manager'
import { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import { Account } from './account/account'
import type { AuthState } from './account/auth-records'
import type { ReminderOpenRequest } from './agents/reminders'
import { ChatBook } from './chats/chat-book'
import type { RegistrySyncResult } from './cloud-chat/cloud-registry'
import type { MobileClient } from './mobile-client'
import { NoteChanges } from './notes/note-changes'
import type { MeasuredDiskUsage } from './notes/vault-listing'
import type { SessionDetail, SessionStorageDiagnostics } from './sessions/session-records'
import type { ShareForkRequest } from './sessions/share-forks'
import { detectSystemLocale, resolveTheme } from './settings/appearance'
import type { LocalTurnToken } from './turns/turn-registry'

type Timer = ReturnType<typeof setTimeout>

/** The client's state and the services it owns. Each field that changes has one owner among the modules. */
export interface ClientFields {
  account: Account
  chats: ChatBook
  /**
   * This and the next four are read from the account through getters. They have no setter, so
   * assigning to them throws; a change has to go through the account.
   */
  currentEnv: string
  baseUrl: string
  accountEpoch: number
  authState: AuthState
  _availableModels: ModelEntry[]
  avatarPollTimer: Timer | null

  /**
   * Starts with the preference "auto" and the theme that this gives at creation. It is a plain
   * value and does not follow the system by itself.
   */
  theme: ThemeState
  themeListeners: Listeners<ThemeState>
  themeMediaCleanup: Unsubscribe | null
  themeSunsetTimer: Timer | null
  locale: LocaleState
  localeListeners: Listeners<LocaleState>

  permissionStore: PermissionStore
  askUserStore: AskUserStore
  mcpClient: McpClient
  diagnosticLog: DiagnosticLog
  diagnosticLogReady: Promise<void> | undefined
  imConnectors: ImConnectorsFacade
  _miniprog: MiniprogHostApi
  _reminderDeduper: ReminderDeduper

  /** Owns the notes' file store and sync metadata. */
  syncManager: SyncManager
  /**
   * Works on the file store and metadata of the sync manager, not on its own, so the sync manager
   * has to be made before it.
   */
  vaultAccount: VaultAccountManager
  vaultClaim: VaultClaimState
  vaultClaimListeners: Listeners<VaultClaimState>
  noteChanges: NoteChanges
  vaultDiskUsageCache: MeasuredDiskUsage | null
  vaultDiskUsageInflight: Promise<VaultDirUsage> | null

  /** One folder for each chat. */
  workspaceFS: VaultFileSystem
  /**
   * Is given the same workspace store as the field above.
   */
  cloudWorkspaceMirror: CloudWorkspaceMirror

  /**
   * The very map that the chat book keeps its records in. What is added or deleted here is so in
   * the book as well, without passing through the book's own methods.
   */
  _sessions: Map<string, ChatSession>
  /**
   * Only what is known of a recovery from the server. The other diagnostics, on saving and
   * loading, are not part of this field.
   */
  _sessionStorageDiagnostics: Pick<
    SessionStorageDiagnostics,
    'recoveredFromServerAt' | 'lastRecoveredCount'
  >
  _sessionUpdatedListeners: Listeners<SessionDetail>
  _sessionsListListeners: Listeners
  _chatStreamListeners: Listeners<ChatStreamEvent>
  /** Chats with a running turn, local or cloud. */
  _activeTurnSessionIds: Set<string>
  _localTurns: Map<string, LocalTurnToken>
  _pendingFreeChatRepay: Set<string>
  _llmSessionInflight: Map<string, Promise<string | undefined>>
  _backgroundedLocalTurnSessionId: string | null

  _cloudSubmitAborts: Map<string, AbortController>
  _cloudTurnUnsubscribers: Map<string, Unsubscribe>
  _cloudTurnRecoverTimers: Map<string, Timer>
  /** When a poll first found the server without the turn that the chat follows. */
  _cloudTurnGoneAt: Map<string, { turnId: string; at: number }>
  _cloudAgentActivity: Map<string, CloudAgentActivity>
  /** Chats in the order of their last use, the newest last. */
  _cloudTranscriptLru: string[]
  _localTranscriptLru: string[]

  /** What the last listing said of each chat on the server. */
  _serverListUpdatedAt: Map<string, string>
  _serverListHeadMessageId: Map<string, string>
  _serverListRevision: Map<string, number>
  _registrySyncedAt: number
  _registrySyncInflight: Promise<RegistrySyncResult> | null

  _chatNotify: ChatNotifyClient
  _chatNotifySyncing: Set<string>
  _chatNotifyPending: Set<string>
  _chatNotifyRegistryTimer: Timer | null
  _focusedCloudSessionId: string | null
  _focusedRegistryPollTimer: Timer | null

  _shareForkListeners: Listeners<ShareForkRequest>
  _pendingShareForkToken: string | null
  _reminderOpenListeners: Listeners<ReminderOpenRequest>
  _pendingReminderOpen: string | null
  /**
   * No value has the type never, so the type checker lets no status be sent to these listeners.
   */
  _browserEgressStatusListeners: Listeners<never>
}

/** As they are before start-up runs. */
export function createClientFields(
  client: MobileClient,
  credentials: Credentials,
): Omit<
  ClientFields,
  'currentEnv' | 'baseUrl' | 'accountEpoch' | 'authState' | '_availableModels'
> {
  const account = new Account(credentials)
  // Takes a function rather than the id, because the profile can change while the book lives on;
  // the book gets the current one whenever it asks.
  const chats = new ChatBook(() => account.profileId)
  const syncManager = new SyncManager(APP_ENV)
  // One store for all chats. It is returned as a field and also handed to the mirror of cloud
  // files, so both see the same files.
  const workspaceFS = new VaultFileSystem(APP_ENV, 'workspace')

  // The names match those that the return type leaves out. A name added to one has to be added to
  // the other, or the field would be missing or set twice.
  const ofAccount: PropertyDescriptorMap = {
    currentEnv: { get: () => account.environment },
    baseUrl: { get: () => account.signInServerUrl() },
    accountEpoch: { get: () => account.epoch },
    authState: { get: () => account.state },
    _availableModels: { get: () => account.models },
  }
  // Properties defined this way can't be redefined or deleted by default. Running this a second
  // time for the same client would therefore throw, as the new getters are other functions.
  Object.defineProperties(client, ofAccount)

  // Most values here are empty beginnings: null for timers and running work, new maps, sets and
  // listeners that no other client shares. The MCP client is different, as it gets the server
  // address as it is at this moment, while services that are given functions ask for their sign-in
  // anew.
  return {
    account,
    chats,
    avatarPollTimer: null,

    theme: {
      preference: 'auto',
      resolved: resolveTheme('auto'),
      palette: DEFAULT_COLOR_PALETTE,
    },
    themeListeners: new Listeners<ThemeState>(),
    themeMediaCleanup: null,
    themeSunsetTimer: null,
    locale: { preference: 'auto', resolved: detectSystemLocale() },
    localeListeners: new Listeners<LocaleState>(),

    permissionStore: new PermissionStore(),
    askUserStore: new AskUserStore(),
    mcpClient: new McpClient(account.signInServerUrl(), '', nativeFetch),
    diagnosticLog: new DiagnosticLog(APP_ENV),
    diagnosticLogReady: undefined,
    imConnectors: createImConnectorsFacade(() => client._requireCloudAuth()),
    _miniprog: new MiniprogHostApi(
      () => client._getCloudAuth(),
      (failure) => client._emitAuthFailure(failure),
    ),
    _reminderDeduper: new ReminderDeduper(),

    syncManager,
    vaultAccount: new VaultAccountManager(APP_ENV, syncManager.vaultFS, syncManager.metadata),
    vaultClaim: {
      signedIn: false,
      accountId: null,
      vaultPath: '',
      pendingClaim: null,
    },
    vaultClaimListeners: new Listeners<VaultClaimState>(),
    noteChanges: new NoteChanges(),
    vaultDiskUsageCache: null,
    vaultDiskUsageInflight: null,

    workspaceFS,
    cloudWorkspaceMirror: new CloudWorkspaceMirror({
      workspaceFS,
      // The client's method is called inside a function, not passed by itself. So it keeps its
      // "this", and is looked up only when the mirror needs a folder.
      sessionWorkspaceRoot: (sessionId) => client._sessionWorkspaceRoot(sessionId),
      getAuth: () => client._getCloudAuth(),
      onArtifactsChanged(sessionId) {
        // The chat may be gone by the time its files change; then nobody is told. Otherwise the
        // listeners get a detail built now, after the change.
        const session = client._sessions.get(sessionId)
        if (session) client._notifySessionUpdated(client._toSessionDetail(session))
      },
    }),

    _sessions: chats.records,
    _sessionStorageDiagnostics: {
      recoveredFromServerAt: null,
      lastRecoveredCount: 0,
    },
    _sessionUpdatedListeners: new Listeners<SessionDetail>(),
    _sessionsListListeners: new Listeners(),
    _chatStreamListeners: new Listeners<ChatStreamEvent>(),
    _activeTurnSessionIds: new Set<string>(),
    _localTurns: new Map<string, LocalTurnToken>(),
    _pendingFreeChatRepay: new Set<string>(),
    _llmSessionInflight: new Map<string, Promise<string | undefined>>(),
    _backgroundedLocalTurnSessionId: null,

    _cloudSubmitAborts: new Map<string, AbortController>(),
    _cloudTurnUnsubscribers: new Map<string, Unsubscribe>(),
    _cloudTurnRecoverTimers: new Map<string, Timer>(),
    _cloudTurnGoneAt: new Map<string, { turnId: string; at: number }>(),
    _cloudAgentActivity: new Map<string, CloudAgentActivity>(),
    _cloudTranscriptLru: [],
    _localTranscriptLru: [],

    _serverListUpdatedAt: new Map<string, string>(),
    _serverListHeadMessageId: new Map<string, string>(),
    _serverListRevision: new Map<string, number>(),
    _registrySyncedAt: 0,
    _registrySyncInflight: null,

    _chatNotify: new ChatNotifyClient({
      // Asked for on each call, so a sign-in or sign-out after creation counts without making a
      // new notify client.
      getAuth: () => client._getCloudAuth(),
      onSessionUpdated: (update) => client._onChatNotifySessionUpdated(update),
      // News of this kind is dropped here, as nothing on this client acts on it.
      onEgressChanged: () => {},
      onReady: () => client._onChatNotifyReady(),
      // A refused sign-in leads to a refresh of the user's data. With void, the promise is not
      // waited for, and the notify client gets nothing back.
      onAuthRejected: () => void client.refreshUserData(),
    }),
    _chatNotifySyncing: new Set<string>(),
    _chatNotifyPending: new Set<string>(),
    _chatNotifyRegistryTimer: null,
    _focusedCloudSessionId: null,
    _focusedRegistryPollTimer: null,

    _shareForkListeners: new Listeners<ShareForkRequest>(),
    _pendingShareForkToken: null,
    _reminderOpenListeners: new Listeners<ReminderOpenRequest>(),
    _pendingReminderOpen: null,
    _browserEgressStatusListeners: new Listeners<never>(),
  }
}
