import { postSubagentJobControl, postSubagentJobResume } from '@/api/chat/cloud-turns'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { requireRemote } from '../cloud-chat/remote-chat'

type CloudJobAction = 'start' | 'pause' | 'cancel'

/** The background work of a cloud chat's agent. Both reject for a chat that does not run on the server. */
export interface CloudJobMembers {
  controlCloudSubagentJob(
    sessionId: string,
    jobId: string,
    action: CloudJobAction,
  ): Promise<unknown>
  resumeCloudSubagentJob(sessionId: string, jobId: string, note?: string): Promise<unknown>
}

export function cloudJobMembers(account: Account, chats: ChatBook): CloudJobMembers {
  return {
    async controlCloudSubagentJob(sessionId, jobId, action) {
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      return postSubagentJobControl(auth, serverSessionId, jobId, action)
    },

    async resumeCloudSubagentJob(sessionId, jobId, note) {
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      return postSubagentJobResume(auth, serverSessionId, jobId, note)
    },
  }
}
