import { postPackComments } from '@/api/chat/cloud-sessions'
import type { EngineTurnEvent } from '@/api/turn-events/turn-events'
import type { ArtifactMirrorItem, ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'

interface ArtifactChange {
  op: 'upsert' | 'delete'
  artifacts: ArtifactMirrorItem[]
  artifact?: ArtifactMirrorItem
}

/** The files that a cloud chat's agent delivers. What the screens call rejects in local chats. */
export interface CloudArtifactMembers {
  /** Adds the user's comments to a pack of delivered files; gives the text that was added. */
  postCloudPackComments(
    sessionId: string,
    pack: string,
    comments: unknown,
  ): Promise<{ appended?: string }>
  /** The text of a delivered file, named by its reference. */
  readCloudWorkspaceText(sessionId: string, ref: string): Promise<string>
  refreshCloudWorkspace(sessionId: string): Promise<void>
  /** Copies the files that a turn delivers into the chat's workspace. */
  _handleCloudArtifactEvent(sessionId: string, event: EngineTurnEvent): Promise<void>
  _emitWorkspaceArtifactEvent(
    sessionId: string,
    messageId: string,
    streamId: string,
    artifacts: ArtifactMirrorItem[],
    op: 'upsert' | 'delete',
    artifact?: ArtifactMirrorItem,
  ): void
}

export function cloudArtifactMembers(
  client: Pick<
    MobileClient,
    | 'cloudWorkspaceMirror'
    | '_emitChatStream'
    | '_emitWorkspaceArtifactEvent'
    | '_isCloudSessionRecord'
    | '_requireCloudSessionRemote'
    | '_resolveCloudServerSessionId'
    | '_sessions'
  >,
): CloudArtifactMembers {
  const { cloudWorkspaceMirror: mirror } = client

  async function mirrorChange(
    session: ChatSession,
    event: EngineTurnEvent,
  ): Promise<ArtifactChange | null> {
    const localSessionId = session.id
    switch (event.type) {
      case 'artifact-upsert': {
        const { artifact, messageId } = event
        const artifacts = await mirror.upsertAndDownload({ localSessionId, artifact, messageId })
        const item = artifacts.find(({ id }) => id === artifact.id)
        return { op: 'upsert', artifacts, artifact: item }
      }
      case 'artifact-delete': {
        const { artifact } = event
        const artifacts = await mirror.deleteArtifact({ localSessionId, artifact })
        return { op: 'delete', artifacts, artifact: { ...artifact, downloadState: 'ready' } }
      }
      case 'done': {
        const serverSessionId = client._resolveCloudServerSessionId(session)
        if (!serverSessionId) return null
        const artifacts = await mirror.reconcileSession({ localSessionId, serverSessionId })
        return { op: 'upsert', artifacts }
      }
      default:
        return null
    }
  }

  return {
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

    async _handleCloudArtifactEvent(sessionId, event) {
      const session = client._sessions.get(sessionId)
      if (!session || !client._isCloudSessionRecord(session)) return
      const streamId = session.activeCloudTurn?.streamId || event.streamId || event.turnId
      const change = await mirrorChange(session, event).catch(() => null)
      if (!change || client._sessions.get(sessionId) !== session) return
      const { op, artifacts, artifact } = change
      const { messageId } = event
      client._emitWorkspaceArtifactEvent(sessionId, messageId, streamId, artifacts, op, artifact)
    },

    _emitWorkspaceArtifactEvent(sessionId, messageId, streamId, artifacts, op, artifact) {
      client._emitChatStream({
        type: 'workspace-artifact',
        sessionId,
        messageId,
        streamId,
        workspaceArtifactOp: op,
        workspaceArtifacts: artifacts,
        ...(artifact && { workspaceArtifact: artifact }),
      })
    },
  }
}
