import type { Unsubscribe } from '@/foundation/state/listeners'
import type { MobileClient } from '../mobile-client'
import type { SessionDetail, SessionStorageDiagnostics } from '../sessions/session-records'

export interface SessionStoreMembers {
  /** Ends when the chats are loaded. Whoever adds or changes chats waits for it first. */
  _hydrateSessions(): Promise<void>
  /** Queues a write of all chats; whoever removes a chat says `mayBeEmpty`. */
  _persistSessions(options?: { mayBeEmpty?: boolean }): void
  _whenPersisted(): Promise<void>
  /** Saves the notes being edited, and ends when all that waits to be written is in its file. */
  _finishWriting(): Promise<void>
  getSessionStorageDiagnostics(): SessionStorageDiagnostics & { sessionCount: number }
  onSessionUpdated(listener: (session: SessionDetail) => void): Unsubscribe
  _notifySessionUpdated(session: SessionDetail): void
  onSessionsListChanged(listener: () => void): Unsubscribe
  _notifySessionsListChanged(): void
}

/** For the modules that do not use the chat book itself yet. */
export function sessionStoreMembers(
  client: Pick<
    MobileClient,
    | 'chats'
    | 'releaseMemoryPressure'
    | 'syncManager'
    | '_dedupeLocalCloudSessions'
    | '_localTurns'
    | '_resetTranscriptLrus'
    | '_sessionStorageDiagnostics'
    | '_sessionUpdatedListeners'
    | '_sessionsListListeners'
    | '_toSessionDetail'
  >,
): SessionStoreMembers {
  const { chats } = client
  const tellLists = () => client._sessionsListListeners.notifyEach()

  chats.onLoaded(() => {
    client._dedupeLocalCloudSessions({ persist: chats.all().length > 0, notify: false })
    client._resetTranscriptLrus()
    client.releaseMemoryPressure('boot')
  })
  chats.onChange(({ chat, kind }) => {
    if (kind === 'changed') {
      client._sessionUpdatedListeners.notifyEach(client._toSessionDetail(chat))
    }
    tellLists()
  })

  return {
    _hydrateSessions: () => chats.whenLoaded(),
    _persistSessions: (options) => chats.write(options),
    _whenPersisted: () => chats.whenSaved(),

    async _finishWriting() {
      await client.syncManager.vaultFS.unsavedTexts
        .save()
        .catch((error) => console.error('[vault] A note could not be saved:', error))
      await chats.whenLoaded()
      // A reply that an agent of this device still writes is nowhere else.
      if (client._localTurns.size > 0) chats.save()
      await chats.whenSaved()
    },

    getSessionStorageDiagnostics: () => ({
      sessionCount: chats.all().length,
      ...client._sessionStorageDiagnostics,
      ...chats.diagnostics,
    }),

    onSessionUpdated: client._sessionUpdatedListeners.add,
    _notifySessionUpdated: (session) => client._sessionUpdatedListeners.notifyEach(session),
    onSessionsListChanged: client._sessionsListListeners.add,
    _notifySessionsListChanged: tellLists,
  }
}
