/*
 * Keeps the cloud chats on the device in line with the account's listing on the server. A run
 * merges duplicate records, finishes waiting deletions, reads the listing page by page while
 * adding and updating records, and prunes what was not listed after the last page. Callers who go
 * through `joinSync` or `ensureFresh` share one run by way of `_registrySyncInflight`.
 * `_registrySyncedAt` is stamped at the very end, so a run that fails or is given up does not
 * count as fresh. The account epoch is compared after a page arrives, so that one account's
 * listing is not taken over into another.
 */
import type { CloudSessionSummary } from '@/api/chat/cloud-chat-records'
import { collectSessionIds, dedupeCloudSessions } from '@/api/chat/cloud-session-identity'
import { listCloudSessions } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import type { ChatSession } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { MobileClient } from '../mobile-client'
import { chatsToDelete } from './chats-to-delete'
import { sessionOfListing, updateFromListing } from './server-marks'

/** A listing younger than this is fresh. */
const CLOUD_REGISTRY_TTL_MS = 30_000

/** A chat made so recently may be missing from a listing that began before. */
const PRUNE_GRACE_MS = 5 * 60_000

/**
 * Merged duplicates and updated records appear in neither count, so zeros do not mean that nothing
 * changed.
 */
export interface RegistrySyncResult {
  recovered: number
  pruned: number
}

interface ListingChanges {
  recovered: number
  updated: number
}

export interface CloudRegistryMembers {
  /** Lists the account's chats when the last listing is too old; `force` always lists anew. */
  _ensureCloudRegistryFresh(force?: boolean): Promise<void>
  /** Joins the run under way, if there is one. */
  _syncCloudSessionRegistry(): Promise<RegistrySyncResult>
  /** Brings the list of cloud chats in line with the server's. Never rejects. */
  _runCloudSessionRegistrySync(): Promise<RegistrySyncResult>
  /** Merges records of one and the same server chat; says how many went. */
  _dedupeLocalCloudSessions(options?: { persist?: boolean; notify?: boolean }): number
  /** Takes up the turns that ran when the app was last in use. */
  _resumeCloudTurnsOnStartup(force?: boolean): Promise<void>
}

export function cloudRegistryMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | 'setFocusedCloudSessionId'
    | '_activeTurnSessionIds'
    | '_cloudSessionNeedsServerRefresh'
    | '_enterCloudTurn'
    | '_finishCloudDeletions'
    | '_focusedCloudSessionId'
    | '_getCloudAuth'
    | '_hydrateSessions'
    | '_knownServerSessionIds'
    | '_leaveCloudTurn'
    | '_notifySessionsListChanged'
    | '_persistSessions'
    | '_refreshCloudSession'
    | '_registrySyncInflight'
    | '_registrySyncedAt'
    | '_serverListHeadMessageId'
    | '_serverListRevision'
    | '_serverListUpdatedAt'
    | '_sessionStorageDiagnostics'
    | '_sessions'
    | '_stopCloudTurnSubscription'
  >,
): CloudRegistryMembers {
  const isRunning = (sessionId: string) => client._activeTurnSessionIds.has(sessionId)

  // Ends the subscription and the turn along with the record, so that neither goes on for a chat
  // that is no longer held.
  function removeRecord(sessionId: string): void {
    client._stopCloudTurnSubscription(sessionId)
    client._leaveCloudTurn(sessionId)
    client._sessions.delete(sessionId)
  }

  function mergeDuplicates({ persist = true, notify = false } = {}): number {
    const { replacements } = dedupeCloudSessions(client._sessions.values())
    for (const [removedId, keeperId] of replacements) {
      // Asked before `removeRecord`, which makes the removed id leave its turn; the keeper then
      // enters the turn in its place and is refreshed.
      const wasRunning = isRunning(removedId)
      removeRecord(removedId)
      if (client._focusedCloudSessionId === removedId) client.setFocusedCloudSessionId(keeperId)
      if (wasRunning) {
        client._enterCloudTurn(keeperId)
        void client._refreshCloudSession(keeperId)
      }
    }
    if (replacements.size === 0) return 0
    console.info(
      `[Sessions] deduped ${replacements.size} local cloud session(s) sharing a remote id`,
    )
    if (persist) client._persistSessions()
    if (notify) client._notifySessionsListChanged()
    return replacements.size
  }

  // A field that the summary lacks leaves the value noted earlier in place. Revision 0 is still
  // noted, because it is compared with undefined and not tested for truth.
  function noteListing({ id, updatedAt, lastMessageId, revision }: CloudSessionSummary): void {
    const head = nonEmptyTrimmed(lastMessageId)
    if (updatedAt) client._serverListUpdatedAt.set(id, updatedAt)
    if (head) client._serverListHeadMessageId.set(id, head)
    if (revision !== undefined) client._serverListRevision.set(id, revision)
  }

  /** Takes over what a page of the listing says; chats deleted while it was read stay deleted. */
  function takePage(page: CloudSessionSummary[], knownIds: Set<string>): ListingChanges {
    // Built anew for each page, so a chat recovered from page 1 that shows up again on page 2 is
    // updated and not added twice.
    const records = recordsByServerId(client._sessions.values())
    const changes = { recovered: 0, updated: 0 }
    for (const summary of page) {
      noteListing(summary)
      const session = records.get(summary.id)
      if (session) {
        if (updateFromListing(session, summary)) changes.updated += 1
      } else if (!knownIds.has(summary.id)) {
        const recovered = sessionOfListing(summary)
        client._sessions.set(recovered.id, recovered)
        changes.recovered += 1
      }
    }
    return changes
  }

  /** The chats that the last listing lacked. */
  let missedIds = new Set<string>()

  /**
   * Between two pages a chat can slip through, as when another before it is deleted meanwhile: then
   * only one that is missing again is gone.
   */
  function pruneUnlisted(listedIds: Set<string>, pages: number): number {
    // Runs after the last page has been read; a listing that breaks off midway never gets here, so
    // its unread chats are not taken for missing.
    const unlisted = [...client._sessions.values()]
      .filter((session) => isPrunable(session, listedIds))
      .map(({ id }) => id)
    // With one page a single miss is enough. With three pages, a chat missing for the first time
    // is kept and noted in `missedIds`; if the next complete run lacks it too, it goes.
    const gone = unlisted.filter((id) => pages === 1 || missedIds.has(id))
    // Replaced, not added to: a chat that is listed again loses its earlier miss and starts over.
    missedIds = new Set(unlisted)
    for (const id of gone) removeRecord(id)
    return gone.length
  }

  function focusedChatToRefresh(): string | null {
    const id = client._focusedCloudSessionId
    const session = id ? client._sessions.get(id) : undefined
    // A running chat is left out, since its turn already brings it up to date.
    const isStale =
      session?.cloudChat &&
      session.serverSessionId &&
      !isRunning(session.id) &&
      client._cloudSessionNeedsServerRefresh(session.id, session)
    return isStale ? session.id : null
  }

  function showChanges({ recovered, pruned }: RegistrySyncResult): void {
    if (recovered > 0) {
      client._sessionStorageDiagnostics.recoveredFromServerAt = new Date().toISOString()
      client._sessionStorageDiagnostics.lastRecoveredCount = recovered
      console.info(`[Sessions] recovered ${recovered} cloud session(s) from server`)
    }
    if (pruned > 0) {
      console.info(`[Sessions] pruned ${pruned} local cloud session(s) missing on server`)
    }
    // The list may be saved as empty only when this run pruned something; recovering or updating
    // chats cannot empty it.
    client._persistSessions({ mayBeEmpty: pruned > 0 })
    client._notifySessionsListChanged()
  }

  /** Counts into `result` as it goes, so that a failure leaves what was done until then. */
  async function syncWithListing(auth: CloudAuth, result: RegistrySyncResult): Promise<void> {
    const { accountEpoch } = client
    await client._hydrateSessions()
    // Neither saved nor announced here: the number goes into `changed`, and `showChanges` does
    // both once at the end.
    let changed = mergeDuplicates({ persist: false })
    await client._finishCloudDeletions()
    // Taken once, before the first page, and not brought up to date later. An id in it without a
    // record is neither updated nor recovered, which keeps a chat removed during the listing from
    // returning.
    const knownIds = new Set([...client._knownServerSessionIds(), ...chatsToDelete().ids()])
    const listedIds = new Set<string>()
    let pages = 0
    for await (const page of listedPages(auth)) {
      pages += 1
      await client._hydrateSessions()
      // Ends the run without pruning and without the time stamp, as the page belongs to the
      // account that was in use at the start.
      if (accountEpoch !== client.accountEpoch) return
      for (const { id } of page) listedIds.add(id)
      const { recovered, updated } = takePage(page, knownIds)
      changed += updated + recovered
      result.recovered += recovered
      // Saved and shown page by page, so recovered chats appear early and remain even if a later
      // page fails.
      if (recovered > 0) {
        client._persistSessions()
        client._notifySessionsListChanged()
      }
    }
    result.pruned = pruneUnlisted(listedIds, pages)
    // Chosen before duplicates are merged, which may drop this very record; hence the check below
    // that it is still held.
    const staleId = focusedChatToRefresh()
    changed += result.pruned + mergeDuplicates({ persist: false })
    if (changed > 0) showChanges(result)
    if (staleId && client._sessions.has(staleId)) void client._refreshCloudSession(staleId)
    client._registrySyncedAt = Date.now()
  }

  async function runSync(): Promise<RegistrySyncResult> {
    const result = { recovered: 0, pruned: 0 }
    const auth = client._getCloudAuth()
    if (!auth) return result
    // A failure is logged and goes no further; the caller gets the counts reached so far.
    await syncWithListing(auth, result).catch((error) =>
      console.warn('[Sessions] cloud session registry sync failed:', error),
    )
    return result
  }

  function joinSync(): Promise<RegistrySyncResult> {
    const { _registrySyncInflight: underWay } = client
    if (underWay) return underWay
    // There is no await between the look at `_registrySyncInflight` and its being set, so two
    // callers cannot both start a run. It is cleared on success and failure alike, but only while
    // it still holds this run.
    const run = runSync().finally(() => {
      if (client._registrySyncInflight === run) client._registrySyncInflight = null
    })
    client._registrySyncInflight = run
    return run
  }

  async function ensureFresh(force = false): Promise<void> {
    // A run under way is good enough for a caller that does not force. A forced call waits for it
    // and then lists again, since that run may have begun before the change the caller wants to
    // see.
    if (client._registrySyncInflight) {
      await client._registrySyncInflight
      if (!force) return
    }
    // A listing 29 seconds old is fresh; at exactly 30 seconds it is read anew.
    const isFresh = Date.now() - client._registrySyncedAt < CLOUD_REGISTRY_TTL_MS
    if (force || !isFresh) await joinSync()
  }

  return {
    _ensureCloudRegistryFresh: ensureFresh,
    _syncCloudSessionRegistry: joinSync,
    _runCloudSessionRegistrySync: runSync,
    _dedupeLocalCloudSessions: mergeDuplicates,

    async _resumeCloudTurnsOnStartup(force) {
      if (!client._getCloudAuth()) return
      const { accountEpoch } = client
      await ensureFresh(force)
      // Goes through a copy, because a refresh can remove records while the loop waits. For the
      // same reason the turn is looked up again by id below, which skips a chat that has gone
      // meanwhile.
      for (const { id, cloudChat, serverSessionId } of [...client._sessions.values()]) {
        if (accountEpoch !== client.accountEpoch) return
        const mayRun = isRunning(id) || client._sessions.get(id)?.activeCloudTurn
        if (cloudChat && serverSessionId && mayRun) await client._refreshCloudSession(id)
      }
    },
  }
}

async function* listedPages(auth: CloudAuth): AsyncGenerator<CloudSessionSummary[]> {
  let totalPages = 1
  for (let page = 1; page <= totalPages; page++) {
    const listing = await listCloudSessions(auth, { page })
    // Read from every page, so the loop follows a listing that grows or shrinks on the way.
    // Without a total it ends after the current page.
    totalPages = listing.totalPages ?? 1
    yield listing.sessions.filter(({ id }) => id)
  }
}

function recordsByServerId(sessions: Iterable<ChatSession>): Map<string, ChatSession> {
  const records = new Map<string, ChatSession>()
  for (const session of sessions) {
    // A record can be known by several ids; where two records share one, the first keeps it.
    for (const id of collectSessionIds([session])) if (!records.has(id)) records.set(id, session)
  }
  return records
}

/** Chats of tasks, channels and orbels are never or not always listed. */
function isPrunable(session: ChatSession, listedIds: Set<string>): boolean {
  const { cloudChat, serverSessionId, orbelRole, createdAt } = session
  if (!cloudChat || !serverSessionId || listedIds.has(serverSessionId)) return false
  if (session.miniprogTask || session.channelLane) return false
  if (orbelRole === 'home' || orbelRole === 'clone') return false
  // Negated on purpose of the edge case: an unreadable `createdAt` gives NaN, the comparison is
  // false, and the chat can be pruned. One made 4 minutes ago is kept, one made 6 minutes ago is
  // not.
  return !(Date.now() - Date.parse(createdAt) < PRUNE_GRACE_MS)
}
