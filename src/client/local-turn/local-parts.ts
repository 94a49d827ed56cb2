import type { AskUserStore } from '@/engine/ask-user-store'
import type { McpClient } from '@/engine/mcp-client'
import type { PermissionStore } from '@/engine/permission-store'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { UndoLog } from '../local-tools/undo-log'
import type { LlmSessions } from '../model-call/llm-session'
import type { Vault } from '../notes/vault'
import type { AgentNotes } from '../notes/vault-writing'
import type { UserSettings } from '../settings/user-settings'
import type { RunningTurns } from '../turns/running-turns'
import type { FreeChat } from '../turns/send-chat'
import type { ChatLog } from './chat-log'

/** What an agent on this device works with. Each function asks for its share. */
export interface LocalParts {
  account: Account
  settings: Pick<UserSettings, 'chat' | 'harness'>
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  freeChat: Pick<FreeChat, 'isOn' | 'adoptDefault'>
  vault: Pick<Vault, 'files'>
  notes: AgentNotes
  workspaces: VaultFileSystem
  undoLog: UndoLog
  permissionStore: PermissionStore
  askUserStore: AskUserStore
  mcpClient: Pick<McpClient, 'getTools' | 'callTool'>
  llmSessions: LlmSessions
  log: Pick<ChatLog, 'record' | 'audit'>
  refreshUserData: () => Promise<unknown>
}
