import type { CloudAuth } from '@/api/http/client-headers'
import type { AuthFailure } from '@/api/http/http-result'
import type { AskUserStore } from '@/engine/ask-user-store'
import { DiagnosticLog } from '@/engine/diagnostics/diagnostic-log'
import type { McpClient } from '@/engine/mcp-client'
import type { PermissionStore } from '@/engine/permission-store'
import type { ModelEntry } from '@/foundation/models/model-entries'
import type { ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import type { ChatSettings } from '@/foundation/records/client-settings'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import type { Account } from '../account/account'
import type { AuthState } from '../account/auth-records'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import {
  resolveSessionWorkspacePath,
  sessionWorkspaceDisplayPath,
} from '../chats/session-workspace-paths'
import { type LlmSessionMembers, llmSessionMembers } from '../model-call/llm-session'
import type { Vault } from '../notes/vault'
import type { AgentNotes } from '../notes/vault-writing'
import type { UserSettings } from '../settings/user-settings'
import type { FreeChat } from '../turns/free-chat'
import type { LocalTurnToken, RunningTurns } from '../turns/running-turns'
import type { SendChat } from '../turns/send-records'
import { type ChatTitleMembers, chatTitleMembers } from './chat-titles'
import { type DiagnosticEventMembers, diagnosticEventMembers } from './diagnostic-events'
import { type LocalTurnLoopMembers, localTurnLoopMembers } from './local-turn-loop'
import { type LocalTurnSendMembers, localTurnSendMembers } from './local-turn-send'
import { type ReplayPreparationMembers, replayPreparationMembers } from './replay-preparation'

interface LocalTurnParts {
  account: Account
  settings: UserSettings
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  freeChat: FreeChat
  vault: Vault
  notes: AgentNotes
  workspaces: VaultFileSystem
  permissionStore: PermissionStore
  askUserStore: AskUserStore
  mcpClient: McpClient
  sendToCloud: SendChat
  ensureSessionWorkspace: (sessionId: string) => Promise<void>
  refreshUserData: () => Promise<AuthState | undefined>
  /** A turn has ended well, and its chat may hold messages without an answer. */
  onEnded: (chatId: string) => void
}

/** What the modules of local turns use of each other and of the rest of the client. */
export interface TurnClient
  extends ChatTitleMembers,
    DiagnosticEventMembers,
    LlmSessionMembers,
    LocalTurnLoopMembers,
    LocalTurnSendMembers,
    ReplayPreparationMembers {
  authState: AuthState
  _availableModels: ModelEntry[]
  _changeAuth(changes: Partial<AuthState>): void
  _emitAuthFailure(failure: AuthFailure): void
  _getAccountAuth(): CloudAuth | null
  _llmApiKey(): string | null
  _canUseOnlineSummaryScene(): boolean
  getServerUrl(): string
  refreshUserData(): Promise<AuthState | undefined>
  _loadChatSettings(): ChatSettings

  _sessions: { get(id: string): ChatSession | undefined; has(id: string): boolean }
  _requireSession(id: string): ChatSession
  _hydrateSessions(): Promise<void>
  _persistSessions(): void
  _whenPersisted(): Promise<void>
  _notifySessionUpdated(session: SessionDetail): void
  _toSessionDetail(session: ChatSession): SessionDetail

  _emitChatStream(event: ChatStreamEvent): void
  _enterLocalTurn(sessionId: string, streamId: string): LocalTurnToken | null
  _leaveLocalTurn(token: LocalTurnToken): boolean
  _isLocalTurnOver(token: LocalTurnToken): boolean
  _isFreeChatEnabled(session: ChatSession): boolean
  _ensureFreeChatFlag(session: ChatSession): void
  _maybeRepayFreeChatDebt(sessionId: string): void
  _sendCloudChat: SendChat
  _llmSessionInflight: Map<string, Promise<string | undefined>>

  permissionStore: PermissionStore
  askUserStore: AskUserStore
  mcpClient: McpClient
  diagnosticLog: DiagnosticLog
  diagnosticLogReady: Promise<void> | undefined
  syncManager: { vaultFS: VaultFileSystem }
  workspaceFS: VaultFileSystem
  ensureSessionWorkspace(sessionId: string): Promise<void>
  _agentWriteFile(
    store: VaultFileSystem,
    path: string,
    text: string,
    isVault: boolean,
  ): Promise<void>
  _agentDeleteFile(store: VaultFileSystem, path: string, isVault: boolean): Promise<void>
  _resolveSessionWorkspacePath(sessionId: string, path: string): string
  _sessionWorkspaceDisplayPath(sessionId: string, path: string): string
}

/** The replies that agents of this device write. */
export function localTurns(parts: LocalTurnParts): TurnClient {
  const { account, settings, chats, details, turns, freeChat, vault, notes, workspaces } = parts
  const client = {
    get authState() {
      return account.state
    },
    get _availableModels() {
      return account.models
    },
    _changeAuth: (changes) => account.change(changes),
    _emitAuthFailure: (failure) => account.reportFailure(failure),
    _getAccountAuth: () => account.auth(),
    _llmApiKey: () => account.modelKey,
    _canUseOnlineSummaryScene: () => account.canAskAside,
    getServerUrl: () => account.serverUrl,
    refreshUserData: parts.refreshUserData,
    _loadChatSettings: settings.chat,

    _sessions: { get: (id) => chats.get(id), has: (id) => chats.get(id) !== undefined },
    _requireSession: (id) => chats.require(id),
    _hydrateSessions: () => chats.whenLoaded(),
    _persistSessions: () => chats.save(),
    _whenPersisted: () => chats.whenSaved(),
    _notifySessionUpdated({ id }) {
      const chat = chats.get(id)
      if (chat) chats.announce(chat)
    },
    _toSessionDetail: (session) => details.of(session),

    _emitChatStream: (event) => turns.tell(event),
    _enterLocalTurn: (sessionId, streamId) => turns.beginLocal(sessionId, streamId),
    _leaveLocalTurn: (token) => turns.endLocal(token),
    _isLocalTurnOver: (token) => turns.isOver(token),
    _isFreeChatEnabled: freeChat.isOn,
    _ensureFreeChatFlag: freeChat.adoptDefault,
    _maybeRepayFreeChatDebt: parts.onEnded,
    _sendCloudChat: parts.sendToCloud,
    _llmSessionInflight: new Map(),

    permissionStore: parts.permissionStore,
    askUserStore: parts.askUserStore,
    mcpClient: parts.mcpClient,
    diagnosticLog: new DiagnosticLog(account.environment),
    diagnosticLogReady: undefined,
    syncManager: vault.sync,
    workspaceFS: workspaces,
    ensureSessionWorkspace: parts.ensureSessionWorkspace,
    _agentWriteFile: (store, path, text, isVault) =>
      isVault ? notes.write(path, text) : store.writeFileText(path, text),
    _agentDeleteFile: (store, path, isVault) =>
      isVault ? notes.remove(path) : store.deleteFile(path),
    _resolveSessionWorkspacePath: resolveSessionWorkspacePath,
    _sessionWorkspaceDisplayPath: sessionWorkspaceDisplayPath,
  } as Partial<TurnClient> as TurnClient

  return Object.assign(
    client,
    diagnosticEventMembers(client),
    llmSessionMembers(client),
    chatTitleMembers(client),
    replayPreparationMembers(client),
    localTurnLoopMembers(client),
    localTurnSendMembers(client),
  )
}
