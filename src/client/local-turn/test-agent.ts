import { vi } from 'vitest'
import { AskUserStore } from '@/engine/ask-user-store'
import type { McpTool, McpToolResult } from '@/engine/mcp-client'
import { PermissionStore } from '@/engine/permission-store'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { VaultFileSystem } from '@/vault/files/vault-file-system'
import { SyncManager } from '@/vault/sync/manager'
import { newChatSession } from '../chats/new-session'
import { UndoLog } from '../local-tools/undo-log'
import { LlmSessions } from '../model-call/llm-session'
import { Vault } from '../notes/vault'
import { agentNotes } from '../notes/vault-writing'
import { openTestOwners } from '../test-owners'
import type { HarnessEvent } from './chat-log'

/** For tests: all that an agent on this device works with, for the chat "chat" with these messages. */
export async function openTestAgent(...messages: ChatMessage[]) {
  const chat = newChatSession({ id: 'chat', messages })
  const owners = await openTestOwners(chat)
  const { account, chats } = owners
  account.change({ litellmUrl: 'https://proxy/v1/' })
  const vault = new Vault(account, new SyncManager('prod'))
  const logged: HarnessEvent[] = []
  const workspaces = new VaultFileSystem('prod', 'workspace')
  const permissionStore = new PermissionStore()
  permissionStore.onRequest(({ id }) => permissionStore.respond(id, 'allow'))
  return {
    ...owners,
    chat,
    logged,
    freeChat: { isOn: vi.fn(() => true), adoptDefault: vi.fn() },
    vault,
    notes: agentNotes(vault),
    workspaces,
    undoLog: new UndoLog(workspaces),
    permissionStore,
    askUserStore: new AskUserStore(),
    mcpClient: {
      getTools: vi.fn((): McpTool[] => []),
      callTool: vi.fn(
        async (name: string): Promise<McpToolResult> => ({
          content: [{ type: 'text', text: `from ${name}` }],
          isError: name === 'math',
        }),
      ),
    },
    llmSessions: new LlmSessions(account, chats),
    log: {
      record: async (_: string, event: HarnessEvent) => void logged.push(event),
      audit: vi.fn(async () => {}),
    },
    refreshUserData: vi.fn(async () => undefined),
    ensureSessionWorkspace: vi.fn(async () => {}),
    readCards: vi.fn(async (): Promise<string | undefined> => undefined),
    onEnded: vi.fn(),
  }
}

export type TestAgent = Awaited<ReturnType<typeof openTestAgent>>
