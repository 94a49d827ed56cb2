import { serverIdOf } from '@/api/chat/cloud-session-identity'
import { postPackComments } from '@/api/chat/cloud-sessions'
import type { EngineTurnEvent } from '@/api/turn-events/turn-events'
import type { ArtifactMirrorItem, ChatSession } from '@/foundation/records/chat-records'
import type { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { requireRemote } from '../cloud-chat/remote-chat'
import type { RunningTurns } from '../turns/running-turns'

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
}

interface CloudArtifactParts {
  account: Account
  chats: ChatBook
  turns: RunningTurns
  files: CloudWorkspaceMirror
}

export function cloudArtifacts({ account, chats, turns, files: mirror }: CloudArtifactParts) {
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
        const serverSessionId = serverIdOf(session)
        if (!serverSessionId) return null
        const artifacts = await mirror.reconcileSession({ localSessionId, serverSessionId })
        return { op: 'upsert', artifacts }
      }
      default:
        return null
    }
  }

  const members: CloudArtifactMembers = {
    async postCloudPackComments(sessionId, pack, comments) {
      const { auth, serverSessionId } = requireRemote(account, chats, sessionId)
      const { artifact, appended } = await postPackComments(auth, serverSessionId, pack, comments)
      await mirror.upsertAndDownload({ localSessionId: sessionId, artifact })
      return { appended }
    },

    async readCloudWorkspaceText(sessionId, ref) {
      requireRemote(account, chats, sessionId)
      return mirror.readArtifactText({ localSessionId: sessionId, ref })
    },

    async refreshCloudWorkspace(sessionId) {
      const { serverSessionId } = requireRemote(account, chats, sessionId)
      await mirror.reconcileSession({ localSessionId: sessionId, serverSessionId })
    },
  }

  return {
    members,

    /** Copies the files that a turn delivers into the chat's workspace, and tells of them. */
    async take(chat: ChatSession, event: EngineTurnEvent): Promise<void> {
      const { messageId } = event
      const streamId = chat.activeCloudTurn?.streamId || event.streamId || event.turnId
      const change = await mirrorChange(chat, event).catch(() => null)
      if (!change || !chats.has(chat)) return
      const { op, artifacts, artifact } = change
      turns.tell({
        type: 'workspace-artifact',
        sessionId: chat.id,
        messageId,
        streamId,
        workspaceArtifactOp: op,
        workspaceArtifacts: artifacts,
        ...(artifact && { workspaceArtifact: artifact }),
      })
    },
  }
}
