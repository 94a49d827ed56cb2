import { postPackComments } from '@/api/chat/cloud-sessions'
import {
  postAskUserDefer,
  postSubagentJobControl,
  postSubagentJobResume,
} from '@/api/chat/cloud-turns'
import type { MobileClient } from '../mobile-client'

type CloudJobAction = 'start' | 'pause' | 'cancel'

/** All of these reject for a chat that does not run on the server. */
export interface CloudChatExtraMembers {
  /** Lets the running reply go on without the answer that it waits for. */
  deferCloudAskUser(sessionId: string): Promise<void>
  controlCloudSubagentJob(
    sessionId: string,
    jobId: string,
    action: CloudJobAction,
  ): Promise<unknown>
  resumeCloudSubagentJob(sessionId: string, jobId: string, note?: string): Promise<unknown>
  /** Adds the user's comments to a pack of delivered files; gives the text that was added. */
  postCloudPackComments(
    sessionId: string,
    pack: string,
    comments: unknown,
  ): Promise<{ appended?: string }>
  /** The text of a delivered file, named by its reference. */
  readCloudWorkspaceText(sessionId: string, ref: string): Promise<string>
  refreshCloudWorkspace(sessionId: string): Promise<void>
}

export function cloudChatExtraMembers(
  client: Pick<MobileClient, 'cloudWorkspaceMirror' | '_requireCloudSessionRemote'>,
): CloudChatExtraMembers {
  const { cloudWorkspaceMirror: mirror } = client

  return {
    async deferCloudAskUser(sessionId) {
      const { auth, serverSessionId } = client._requireCloudSessionRemote(sessionId)
      await postAskUserDefer(auth, serverSessionId)
    },

    async controlCloudSubagentJob(sessionId, jobId, action) {
      const { auth, serverSessionId } = client._requireCloudSessionRemote(sessionId)
      return postSubagentJobControl(auth, serverSessionId, jobId, action)
    },

    async resumeCloudSubagentJob(sessionId, jobId, note) {
      const { auth, serverSessionId } = client._requireCloudSessionRemote(sessionId)
      return postSubagentJobResume(auth, serverSessionId, jobId, note)
    },

    async postCloudPackComments(sessionId, pack, comments) {
      const { auth, serverSessionId } = client._requireCloudSessionRemote(sessionId)
      const { artifact, appended } = await postPackComments(auth, serverSessionId, pack, comments)
      await mirror.upsertAndDownload({ localSessionId: sessionId, artifact })
      return { appended }
    },

    async readCloudWorkspaceText(sessionId, ref) {
      client._requireCloudSessionRemote(sessionId)
      return mirror.readArtifactText({ localSessionId: sessionId, ref })
    },

    async refreshCloudWorkspace(sessionId) {
      const { serverSessionId } = client._requireCloudSessionRemote(sessionId)
      await mirror.reconcileSession({ localSessionId: sessionId, serverSessionId })
    },
  }
}
