import { Listeners } from '@/foundation/state/listeners'
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { isRecord } from '@/foundation/values/json-values'
import { folderOf, isInside, resolvePath } from '@/platform/files/data-path'

export type FileOperation = 'read' | 'write' | 'delete' | 'list'

/** What the local agent may do in the user's notes without asking. */
export interface PermissionRule {
  id: string
  operation: FileOperation
  /** The path of a note or folder; empty for all notes. */
  pathPrefix: string
  workspaceId?: 'vault'
  decision: 'allow' | 'deny'
  createdAt: string
}

export interface PermissionRequest {
  id: string
  sessionId: string
  workspaceId?: 'vault'
  operation: FileOperation
  path: string
  isWithinWorkspace: boolean
  description: string
  createdAt: string
  tags: string[]
  source: 'cli'
}

export type PermissionDecision = 'deny' | 'allow' | 'always-allow'

/** How far "always" reaches: all notes, this one or its folder. */
export type PermissionScope = 'vault' | 'file' | 'directory'

interface PermissionCheck {
  status: 'allowed' | 'denied' | 'ask-user'
  /** By whom it was decided: a fixed rule, or a rule of the user that denies or grants. */
  source?: 'default' | 'user' | 'granted'
}

/** Folders that belong to the app itself. */
const PRIVATE_FOLDERS = ['.orbel', '.orbel-dev']

/** The path of a note as the rules name it; nothing for one that leads out of the notes. */
function notePath(path: string): string | undefined {
  try {
    return resolvePath(path.replaceAll('\\', '/'))
  } catch {
    return undefined
  }
}

function prefixForScope(path: string, scope: PermissionScope): string {
  if (scope === 'vault') return ''
  return scope === 'file' ? path : folderOf(path)
}

function isRule(value: unknown): value is PermissionRule {
  return isRecord(value) && typeof value.pathPrefix === 'string'
}

interface Pending {
  request: PermissionRequest
  resolve: (decision: PermissionDecision) => void
}

/** Decides whether the local agent may touch a file, and asks the user where no rule does. */
export class PermissionStore {
  private storageKey = 'orbel_mobile_permissions__anonymous'
  private rules: PermissionRule[] = []
  private readonly pending = new Map<string, Pending>()
  private readonly requestListeners = new Listeners<PermissionRequest>()

  readonly onRequest = this.requestListeners.add

  /** Takes the rules of a profile. What is being asked stays. */
  loadFromKey(storageKey: string): void {
    this.storageKey = storageKey
    const stored = readLocalJson(storageKey)
    this.rules = Array.isArray(stored) ? stored.filter(isRule) : []
  }

  /** The path is relative to the notes or, with `isVault` false, to the chat's own workspace: that is free. */
  checkPermission(operation: FileOperation, path: string, isVault: boolean): PermissionCheck {
    const isPrivate = path.split(/[\\/]/).some((segment) => PRIVATE_FOLDERS.includes(segment))
    if (isPrivate) return { status: 'denied', source: 'default' }
    if (!isVault) return { status: 'allowed', source: 'default' }
    const note = notePath(path)
    if (note === undefined) return { status: 'denied', source: 'default' }
    if (note.startsWith('tmp/')) return { status: 'allowed', source: 'default' }
    if (this.hasRule('deny', operation, note)) return { status: 'denied', source: 'user' }
    if (this.hasRule('allow', operation, note)) return { status: 'allowed', source: 'granted' }
    return { status: 'ask-user' }
  }

  private hasRule(
    decision: PermissionRule['decision'],
    operation: FileOperation,
    path: string,
  ): boolean {
    return this.rules.some(
      (rule) =>
        rule.decision === decision &&
        rule.operation === operation &&
        (path === rule.pathPrefix || isInside(path, rule.pathPrefix)),
    )
  }

  /** Waits for the user's answer. */
  requestPermission(
    sessionId: string,
    operation: FileOperation,
    path: string,
    isVault: boolean,
  ): Promise<PermissionDecision> {
    const request: PermissionRequest = {
      id: crypto.randomUUID(),
      sessionId,
      workspaceId: isVault ? 'vault' : undefined,
      operation,
      path,
      isWithinWorkspace: !isVault,
      description: `Access ${path}`,
      createdAt: new Date().toISOString(),
      tags: [isVault ? 'vault' : 'workspace'],
      source: 'cli',
    }
    return new Promise((resolve) => {
      this.pending.set(request.id, { request, resolve })
      this.requestListeners.notifyEach(request, (error) =>
        console.error('[Permissions] A listener failed:', error),
      )
    })
  }

  respond(
    requestId: string,
    decision: PermissionDecision,
    scope: PermissionScope = 'directory',
  ): void {
    const waiting = this.pending.get(requestId)
    if (!waiting) return
    this.pending.delete(requestId)
    if (decision === 'always-allow') this.addRule(waiting.request, scope)
    waiting.resolve(decision)
  }

  /** Refuses what the chat's agent still asks for: its turn is over. */
  cancelSession(sessionId: string): void {
    for (const { request } of [...this.pending.values()]) {
      if (request.sessionId === sessionId) this.respond(request.id, 'deny')
    }
  }

  private addRule(
    { operation, path, workspaceId }: PermissionRequest,
    scope: PermissionScope,
  ): void {
    const target = notePath(path)
    if (target === undefined) return
    this.rules.push({
      id: crypto.randomUUID(),
      operation,
      pathPrefix: prefixForScope(target, scope),
      workspaceId,
      decision: 'allow',
      createdAt: new Date().toISOString(),
    })
    this.store()
  }

  removeRule(ruleId: string): void {
    this.rules = this.rules.filter((rule) => rule.id !== ruleId)
    this.store()
  }

  getSummary(): { rules: PermissionRule[]; pendingRequests: PermissionRequest[] } {
    const pendingRequests = [...this.pending.values()].map(({ request }) => request)
    return { rules: [...this.rules], pendingRequests }
  }

  private store(): void {
    writeLocal(this.storageKey, JSON.stringify(this.rules))
  }
}
