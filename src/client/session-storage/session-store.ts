import type { Unsubscribe } from '@/foundation/state/listeners'
import type { MobileClient } from '../mobile-client'
import type { SessionDetail, SessionStorageDiagnostics } from '../sessions/session-records'
import { serializeSessionsForStorage } from './session-texts'
import { readStoredSessions } from './stored-sessions'

export interface SessionStoreMembers {
  /** Ends when the chats are loaded. Whoever adds or changes chats waits for it first. */
  _hydrateSessions(): Promise<void>
  /**
   * Forgets the chats of the profile before and loads those of the one now bound. What prepares
   * that profile runs first, so that nobody adds a chat to one half bound.
   */
  _reloadSessions(prepareProfile?: () => Promise<void>): Promise<void>
  /**
   * Queues a write of all chats as they are when it begins; false when they had to be loaded first.
   * Whoever removes a chat says `mayBeEmpty`: else an empty list never replaces a stored one.
   * Writes rest between each other while nobody waits for them.
   */
  _persistSessions(options?: { mayBeEmpty?: boolean }): boolean
  /**
   * Ends when all changes told so far are in the file, or have failed to get there. What the user
   * did counts as done only then: the app may be closed the moment after.
   */
  _whenPersisted(): Promise<void>
  /** Saves the notes being edited, and ends when all that waits to be written is in its file. */
  _finishWriting(): Promise<void>
  getSessionStorageDiagnostics(): SessionStorageDiagnostics & { sessionCount: number }
  onSessionUpdated(listener: (session: SessionDetail) => void): Unsubscribe
  _notifySessionUpdated(session: SessionDetail): void
  onSessionsListChanged(listener: () => void): Unsubscribe
  _notifySessionsListChanged(): void
}

export function sessionStoreMembers(
  client: Pick<
    MobileClient,
    | 'releaseMemoryPressure'
    | 'sessionPersistence'
    | 'syncManager'
    | '_dedupeLocalCloudSessions'
    | '_localTurns'
    | '_profileStorageId'
    | '_resetTranscriptLrus'
    | '_sessionStorageDiagnostics'
    | '_sessionUpdatedListeners'
    | '_sessions'
    | '_sessionsHydrated'
    | '_sessionsListListeners'
  >,
): SessionStoreMembers {
  const note = (news: Partial<SessionStorageDiagnostics>) =>
    Object.assign(client._sessionStorageDiagnostics, news)
  /** The load under way, or the last of several that follow each other. */
  let loading: Promise<void> | null = null
  /** Already followed, so that a write is reported once however many asked for it. */
  let followedWrite: Promise<unknown> | null = null

  async function whenLoaded(): Promise<void> {
    while (loading) await loading
  }

  function reload(prepareProfile = async () => {}): Promise<void> {
    const load = (loading ?? Promise.resolve())
      .then(() => loadProfile(prepareProfile))
      .finally(() => {
        if (loading === load) loading = null
      })
    loading = load
    return load
  }

  async function loadProfile(prepareProfile: () => Promise<void>): Promise<void> {
    await prepareProfile()
    await client.sessionPersistence.whenWritten()
    // The old chats leave together with their file, so that none gets into another profile's.
    client._sessionsHydrated = false
    client._sessions.clear()
    const profile = client._profileStorageId()
    try {
      await client.sessionPersistence.setProfile(profile)
      const text = await client.sessionPersistence.loadSessionsJson()
      const sessions = text ? readStoredSessions(text) : []
      for (const session of sessions) client._sessions.set(session.id, session)
      note({ lastLoadError: null })
      console.info(
        `[sessions:migrate] in-memory hydrate complete: ${sessions.length} session(s) for ${profile}`,
      )
    } catch (error) {
      note({ lastLoadError: String(error) })
      console.error('[sessions:migrate] failed to hydrate sessions into memory:', error)
    }
    client._sessionsHydrated = true
    client.sessionPersistence.releaseHydratedPayload()
    client._dedupeLocalCloudSessions({ persist: client._sessions.size > 0, notify: false })
    client._resetTranscriptLrus()
    client.releaseMemoryPressure('boot')
  }

  function followWrite(write: Promise<number | null>): void {
    if (write === followedWrite) return
    followedWrite = write
    const now = () => new Date().toISOString()
    write.then(
      (lastPersistBytes) => {
        if (lastPersistBytes === null) return
        note({ lastPersistBytes, lastPersistError: null, lastPersistAt: now() })
      },
      (error) => {
        note({ lastPersistError: String(error), lastPersistAt: now() })
        console.error('[Sessions] persist failed:', {
          bytes: client._sessionStorageDiagnostics.lastPersistBytes,
          sessions: client._sessions.size,
          isQuotaExceeded: isQuotaExceededError(error),
          error,
        })
      },
    )
  }

  function persistSessions(options: { mayBeEmpty?: boolean } = {}): boolean {
    if (!client._sessionsHydrated) {
      void hydrateSessions().then(() => persistSessions(options))
      return false
    }
    const currentList = () => ({
      isEmpty: client._sessions.size === 0,
      text: serializeSessionsForStorage([...client._sessions.values()]),
    })
    followWrite(client.sessionPersistence.persistSessionsJson(currentList, options))
    return true
  }

  async function hydrateSessions(): Promise<void> {
    if (!client._sessionsHydrated && !loading) void reload()
    await whenLoaded()
  }

  return {
    _hydrateSessions: hydrateSessions,
    _reloadSessions: reload,
    _persistSessions: persistSessions,
    _whenPersisted: () => client.sessionPersistence.whenWritten(),

    async _finishWriting() {
      await client.syncManager.vaultFS.unsavedTexts
        .save()
        .catch((error) => console.error('[vault] A note could not be saved:', error))
      await whenLoaded()
      // A reply that an agent of this device still writes is nowhere else.
      if (client._localTurns.size > 0) persistSessions()
      await client.sessionPersistence.whenWritten()
    },

    getSessionStorageDiagnostics: () => ({
      sessionCount: client._sessions.size,
      ...client._sessionStorageDiagnostics,
    }),

    onSessionUpdated: client._sessionUpdatedListeners.add,
    _notifySessionUpdated: (session) => client._sessionUpdatedListeners.notifyEach(session),
    onSessionsListChanged: client._sessionsListListeners.add,
    _notifySessionsListChanged: () =>
      client._sessionsListListeners.notifyEach(undefined, (error) =>
        console.error('[Sessions] sessions list listener failed:', error),
      ),
  }
}

/** Browsers and phones tell a full disk in different ways. */
function isQuotaExceededError(error: unknown): boolean {
  if (!(error instanceof Error)) return /quota/i.test(String(error))
  const code = 'code' in error ? error.code : undefined
  return error.name === 'QuotaExceededError' || code === 22 || /quota/i.test(error.message)
}
