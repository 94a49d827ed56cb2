/*
 * Gives each chat its own folder in the workspace store and translates between the paths a chat
 * uses and those of the store. The methods that list, read or link a chat's files first pass
 * through `ensureWorkspace`, which makes the folder and completes the record, and then resolve the
 * path. The four plain `workspace` methods skip all this and hand their path to the store as
 * given.
 */
import type { VaultEntry } from '@/vault/files/vault-file-system'
import type { MobileClient } from '../mobile-client'
import { loadSession } from './required-session'
import type { SessionDetail } from './session-records'
import {
  resolveSessionWorkspacePath,
  sessionWorkingDirectory,
  sessionWorkspaceDisplayPath,
  sessionWorkspaceRoot,
} from './session-workspace-paths'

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
  /**
   * Resolves to an empty string when the store cannot give a URL, so callers must check for that.
   */
  getSessionWorkspaceFileUrl(sessionId: string, path: string): Promise<string>
  /** Fetches the sound and film that a page of a cloud chat plays. */
  prepareSessionWorkspaceHtml(sessionId: string, path: string): Promise<void>
  _sessionWorkspaceRoot(sessionId: string): string
  _resolveSessionWorkspacePath(sessionId: string, path: string): string
  _sessionWorkspaceDisplayPath(sessionId: string, path: string): string
}

export function sessionWorkspaceMembers(
  client: Pick<
    MobileClient,
    | 'cloudWorkspaceMirror'
    | 'getSession'
    | 'workspaceFS'
    | '_hydrateSessions'
    | '_isCloudSessionRecord'
    | '_persistSessions'
    | '_sessions'
  >,
): SessionWorkspaceMembers {
  // Taken once when the members are built, so a `workspaceFS` put on the client later would not be
  // used here.
  const { workspaceFS } = client

  // Can be called repeatedly: a failing `mkdir` is ignored, and a problem with the folder then
  // shows in the file operation that follows.
  async function ensureWorkspace(sessionId: string): Promise<void> {
    const session = await loadSession(client, sessionId)
    await workspaceFS.mkdir(sessionWorkspaceRoot(sessionId)).catch(() => undefined)
    // Complete records return here, so merely reading files does not queue a write of all chats
    // each time. If either field is blank, both are set: chat 'a' gets 'a' and
    // 'workspace/sessions/a'.
    if (session.workspaceId && session.workingDirectory) return
    session.workspaceId = sessionId
    session.workingDirectory = sessionWorkingDirectory(sessionId)
    client._persistSessions()
  }

  return {
    workspaceRead: (path) => workspaceFS.readFileText(path),
    workspaceWrite: (path, text) => workspaceFS.writeFileText(path, text),
    workspaceList: () => workspaceFS.listFiles(),
    workspaceDelete: (path) => workspaceFS.deleteFile(path),

    ensureSessionWorkspace: ensureWorkspace,

    async setSessionWorkspace(sessionId) {
      await ensureWorkspace(sessionId)
      // Goes through `getSession`, so for a cloud chat this may also contact the server.
      return client.getSession(sessionId)
    },

    async listSessionWorkspace(sessionId) {
      await ensureWorkspace(sessionId)
      const entries = await workspaceFS.listFiles(sessionWorkspaceRoot(sessionId))
      // The store's paths are turned into display paths, so the list does not hand out raw store
      // paths.
      return entries.map(({ path, isDirectory, size }) => ({
        path: sessionWorkspaceDisplayPath(sessionId, path),
        isDirectory,
        size,
      }))
    },

    async readSessionWorkspace(sessionId, path) {
      await ensureWorkspace(sessionId)
      return workspaceFS.readFileText(resolveSessionWorkspacePath(sessionId, path))
    },

    async getSessionWorkspaceFileUrl(sessionId, path) {
      await ensureWorkspace(sessionId)
      // The catch covers only the URL request; a failure in `ensureWorkspace` or in resolving the
      // path still rejects.
      return workspaceFS.getMediaUrl(resolveSessionWorkspacePath(sessionId, path)).catch(() => '')
    },

    async prepareSessionWorkspaceHtml(localSessionId, htmlPath) {
      // Looks at the map without waiting for hydration; a local or unknown chat returns quietly,
      // with nothing to download.
      if (!client._isCloudSessionRecord(client._sessions.get(localSessionId))) return
      await client.cloudWorkspaceMirror.downloadMediaBeside({ localSessionId, htmlPath })
    },

    _sessionWorkspaceRoot: sessionWorkspaceRoot,
    _resolveSessionWorkspacePath: resolveSessionWorkspacePath,
    _sessionWorkspaceDisplayPath: sessionWorkspaceDisplayPath,
  }
}
