import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { notBuilt } from '../not-built'

export interface CloudTurnStreamMembers {
  _subscribeCloudTurn(
    sessionId: string,
    turnId: string,
    streamId: string,
    assistantMessageId: string,
    afterSeq: number,
  ): void
  _stopCloudTurnSubscription(sessionId: string): void
  _recoverCloudTurnStream(sessionId: string, turnId: string, attempt?: number): void
  _reconcileCloudTurnStream(sessionId: string, runningTurnId: string | undefined): void
  _handleCloudArtifactEvent(sessionId: string, event: unknown): Promise<void>
  _emitWorkspaceArtifactEvent(
    sessionId: string,
    messageId: string,
    streamId: string,
    artifacts: ArtifactMirrorItem[],
    op: 'upsert' | 'delete',
    artifact?: ArtifactMirrorItem,
  ): void
  _emitCloudTurnSettled(
    sessionId: string,
    type: 'done' | 'stopped',
    ids?: { messageId?: string; streamId?: string },
  ): void
}

export function cloudTurnStreamMembers(): CloudTurnStreamMembers {
  return notBuilt<CloudTurnStreamMembers>(
    '_subscribeCloudTurn',
    '_stopCloudTurnSubscription',
    '_recoverCloudTurnStream',
    '_reconcileCloudTurnStream',
    '_handleCloudArtifactEvent',
    '_emitWorkspaceArtifactEvent',
    '_emitCloudTurnSettled',
  )
}
