import type {
  PermissionDecision,
  PermissionRequest,
  PermissionRule,
  PermissionScope,
  PermissionStore,
} from '@/engine/permission-store'
import type { Unsubscribe } from '@/foundation/state/listeners'

export interface PermissionSummary {
  rules: PermissionRule[]
  pendingRequests: PermissionRequest[]
}

/** What local agents may do with files. */
export interface PermissionMembers {
  getPermissionSummary(): Promise<PermissionSummary>
  respondToPermission(
    requestId: string,
    decision: PermissionDecision,
    scope?: PermissionScope,
  ): Promise<void>
  removePermissionRule(ruleId: string): Promise<PermissionSummary>
  onPermissionRequest(listener: (request: PermissionRequest) => void): Unsubscribe
}

export function permissionMembers(permissionStore: PermissionStore): PermissionMembers {
  return {
    getPermissionSummary: async () => permissionStore.getSummary(),
    respondToPermission: async (requestId, decision, scope) =>
      permissionStore.respond(requestId, decision, scope),

    async removePermissionRule(ruleId) {
      permissionStore.removeRule(ruleId)
      return permissionStore.getSummary()
    },

    onPermissionRequest: (listener) => permissionStore.onRequest(listener),
  }
}
