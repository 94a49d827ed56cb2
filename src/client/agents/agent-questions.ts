import { postCloudAskUserAnswer } from '@/api/chat/cloud-turns'
import type { AskUserStore } from '@/engine/ask-user-store'
import type { AskUserRequest, AskUserResponse } from '@/foundation/records/chat-records'
import type { Unsubscribe } from '@/foundation/state/listeners'
import type { Account } from '../account/account'

/** What agents ask the user while their turns wait. */
export interface AgentQuestionMembers {
  getAskUserSummary(): Promise<{ pendingRequests: AskUserRequest[] }>
  respondToAskUser(response: AskUserResponse): Promise<void>
  onAskUserRequest(listener: (request: AskUserRequest) => void): Unsubscribe
  onAskUserCleared(listener: (requestId: string) => void): Unsubscribe
}

export function agentQuestionMembers(
  account: Account,
  askUserStore: AskUserStore,
): AgentQuestionMembers {
  return {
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
  }
}
