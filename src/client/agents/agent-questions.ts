import { postCloudAskUserAnswer } from '@/api/chat/cloud-turns'
import type { AskUserStore, PendingQuestions } from '@/engine/ask-user-store'
import type {
  PermissionDecision,
  PermissionRequest,
  PermissionRule,
  PermissionScope,
  PermissionStore,
} from '@/engine/permission-store'
import type { AskUserRequest, AskUserResponse } from '@/foundation/records/chat-records'
import type { Unsubscribe } from '@/foundation/state/listeners'
import type { StoreView } from '@/foundation/state/store'
import type { Account } from '../account/account'

export interface PermissionSummary {
  rules: PermissionRule[]
  pendingRequests: PermissionRequest[]
}

/** What agents ask the user while their turns wait. */
export interface AgentQuestionMembers {
  /** Over all chats. */
  pendingQuestions: StoreView<PendingQuestions>
  getAskUserSummary(): Promise<{ pendingRequests: AskUserRequest[] }>
  respondToAskUser(response: AskUserResponse): Promise<void>
  onAskUserRequest(listener: (request: AskUserRequest) => void): Unsubscribe
  onAskUserCleared(listener: (requestId: string) => void): Unsubscribe

  /** What local agents may do with files. */
  getPermissionSummary(): Promise<PermissionSummary>
  respondToPermission(
    requestId: string,
    decision: PermissionDecision,
    scope?: PermissionScope,
  ): Promise<void>
  removePermissionRule(ruleId: string): Promise<PermissionSummary>
  onPermissionRequest(listener: (request: PermissionRequest) => void): Unsubscribe
}

export function agentQuestionMembers(
  account: Account,
  askUserStore: AskUserStore,
  permissionStore: PermissionStore,
): AgentQuestionMembers {
  return {
    pendingQuestions: askUserStore.pending,
    getAskUserSummary: async () => askUserStore.getSummary(),

    async respondToAskUser(response) {
      const turnId = askUserStore.getCloudTurnId(response.requestId)
      if (!turnId) {
        askUserStore.respond(response)
        return
      }
      const auth = account.cloudAuth()
      if (!auth) throw new Error('云端询问需要登录。')
      await postCloudAskUserAnswer(auth, turnId, response)
      askUserStore.clearCloudRequest(response.requestId)
    },

    onAskUserRequest: (listener) => askUserStore.onRequest(listener),
    onAskUserCleared: (listener) => askUserStore.onCleared(listener),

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
