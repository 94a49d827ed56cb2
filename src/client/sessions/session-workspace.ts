import type { VaultEntry } from '@/vault/files/vault-file-system'
import type { SessionDetail } from './session-records'

export interface WorkspaceListEntry {
  path: string
  isDirectory: boolean
  size: number
}

import { notBuilt } from '../not-built'

export interface SessionWorkspaceMembers {
  workspaceRead(path: string): Promise<string>
  workspaceWrite(path: string, text: string): Promise<void>
  workspaceList(): Promise<VaultEntry[]>
  workspaceDelete(path: string): Promise<void>
  ensureSessionWorkspace(sessionId: string): Promise<void>
  setSessionWorkspace(sessionId: string, workspaceId?: string): Promise<SessionDetail>
  listSessionWorkspace(sessionId: string): Promise<WorkspaceListEntry[]>
  readSessionWorkspace(sessionId: string, path: string): Promise<string>
  getSessionWorkspaceFileUrl(sessionId: string, path: string): Promise<string>
  prepareSessionWorkspaceHtml(sessionId: string, path: string): Promise<void>
  _sessionWorkspaceRoot(sessionId: string): string
  _resolveSessionWorkspacePath(sessionId: string, path: string): string
  _sessionWorkspaceDisplayPath(sessionId: string, path: string): string
}

export function sessionWorkspaceMembers(): SessionWorkspaceMembers {
  return notBuilt<SessionWorkspaceMembers>(
    'workspaceRead',
    'workspaceWrite',
    'workspaceList',
    'workspaceDelete',
    'ensureSessionWorkspace',
    'setSessionWorkspace',
    'listSessionWorkspace',
    'readSessionWorkspace',
    'getSessionWorkspaceFileUrl',
    'prepareSessionWorkspaceHtml',
    '_sessionWorkspaceRoot',
    '_resolveSessionWorkspacePath',
    '_sessionWorkspaceDisplayPath',
  )
}
