import type { AskUserStore } from '@/engine/ask-user-store'
import type { PermissionStore } from '@/engine/permission-store'
import type { ChatBook } from '../chats/chat-book'
import type { TurnStreams } from '../cloud-turn/turn-streams'
import type { Vault } from '../notes/vault'
import type { RunningTurns } from '../turns/running-turns'

interface WorkParts {
  vault: Vault
  chats: ChatBook
  turns: RunningTurns
  streams: TurnStreams
  permissionStore: PermissionStore
  askUserStore: AskUserStore
}

/** What must not get lost when the app goes, nor go on when the account does. */
export function unfinishedWork(parts: WorkParts) {
  const { vault, chats, turns, streams, permissionStore, askUserStore } = parts

  async function finishWriting(): Promise<void> {
    await vault.files.unsavedTexts
      .save()
      .catch((error) => console.error('[vault] A note could not be saved:', error))
    // A reply that an agent of this device still writes is nowhere else.
    if (turns.localTurns().length > 0) chats.save()
    await Promise.all([chats.whenSaved(), vault.sync.metadata.whenSaved()])
  }

  async function endWork(): Promise<void> {
    turns.endAll()
    streams.closeAll()
    for (const { id } of permissionStore.getSummary().pendingRequests) {
      permissionStore.respond(id, 'deny')
    }
    for (const { sessionId } of askUserStore.getSummary().pendingRequests) {
      askUserStore.cancelSession(sessionId)
    }
    await finishWriting()
  }

  return { finishWriting, endWork }
}
