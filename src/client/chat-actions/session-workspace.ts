import { isCloudRecord } from '@/api/chat/cloud-session-identity'
import type { VaultEntry, VaultFileSystem } from '@/vault/files/vault-file-system'
import type { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetail } from '../chats/session-records'
import {
  resolveSessionWorkspacePath,
  sessionWorkingDirectory,
  sessionWorkspaceDisplayPath,
  sessionWorkspaceRoot,
} from '../chats/session-workspace-paths'
import type { SessionLifecycleMembers } from './session-lifecycle'

export interface WorkspaceListEntry {
  path: string
  isDirectory: boolean
  size: number
}

/** The folder of files that each chat has for itself. */
export interface SessionWorkspaceMembers {
  workspaceRead(path: string): Promise<string>
  workspaceWrite(path: string, text: string): Promise<void>
  workspaceList(): Promise<VaultEntry[]>
  workspaceDelete(path: string): Promise<void>
  ensureSessionWorkspace(sessionId: string): Promise<void>
  /** A phone's chat has one workspace, so the choice is ignored. */
  setSessionWorkspace(sessionId: string, workspaceId?: string): Promise<SessionDetail>
  listSessionWorkspace(sessionId: string): Promise<WorkspaceListEntry[]>
  readSessionWorkspace(sessionId: string, path: string): Promise<string>
  getSessionWorkspaceFileUrl(sessionId: string, path: string): Promise<string>
  /** Fetches the sound and film that a page of a cloud chat plays. */
  prepareSessionWorkspaceHtml(sessionId: string, path: string): Promise<void>
}

export function sessionWorkspaceMembers(
  chats: ChatBook,
  workspaces: VaultFileSystem,
  files: Pick<CloudWorkspaceMirror, 'downloadMediaBeside'>,
  getSession: SessionLifecycleMembers['getSession'],
): SessionWorkspaceMembers {
  async function ensureWorkspace(sessionId: string): Promise<void> {
    await chats.whenLoaded()
    const session = chats.require(sessionId)
    await workspaces.mkdir(sessionWorkspaceRoot(sessionId)).catch(() => undefined)
    if (session.workspaceId && session.workingDirectory) return
    const workingDirectory = sessionWorkingDirectory(sessionId)
    chats.change(session, { workspaceId: sessionId, workingDirectory })
  }

  return {
    workspaceRead: (path) => workspaces.readFileText(path),
    workspaceWrite: (path, text) => workspaces.writeFileText(path, text),
    workspaceList: () => workspaces.listFiles(),
    workspaceDelete: (path) => workspaces.deleteFile(path),

    ensureSessionWorkspace: ensureWorkspace,

    async setSessionWorkspace(sessionId) {
      await ensureWorkspace(sessionId)
      return getSession(sessionId)
    },

    async listSessionWorkspace(sessionId) {
      await ensureWorkspace(sessionId)
      const entries = await workspaces.listFiles(sessionWorkspaceRoot(sessionId))
      return entries.map(({ path, isDirectory, size }) => ({
        path: sessionWorkspaceDisplayPath(sessionId, path),
        isDirectory,
        size,
      }))
    },

    async readSessionWorkspace(sessionId, path) {
      await ensureWorkspace(sessionId)
      return workspaces.readFileText(resolveSessionWorkspacePath(sessionId, path))
    },

    async getSessionWorkspaceFileUrl(sessionId, path) {
      await ensureWorkspace(sessionId)
      return workspaces.getMediaUrl(resolveSessionWorkspacePath(sessionId, path)).catch(() => '')
    },

    async prepareSessionWorkspaceHtml(localSessionId, htmlPath) {
      if (!isCloudRecord(chats.get(localSessionId))) return
      await files.downloadMediaBeside({ localSessionId, htmlPath })
    },
  }
}
