/*
 * Brings a chat's transcript from the server into its local record, by a full refresh, a cheap
 * poll or a page of older messages. Refresh and poll take a `noteChatProgress` mark before they
 * ask and apply the answer only if it still says `same`, so a late answer cannot overwrite newer
 * state. What is applied goes through `_applyCloudSync`, after which the running turn, if any, is
 * subscribed to. A refresh turns failures into an outcome, a poll into null, while loading older
 * messages lets them reach the caller.
 */
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import {
  type CloudTranscriptLoad,
  fetchOlderTranscriptPage,
  loadCloudTranscript,
  probeCloudSessionStatus,
} from '@/api/chat/cloud-transcript'
import { prependOlderTranscriptPage } from '@/api/chat/transcript-merge'
import type { CloudAuth } from '@/api/http/client-headers'
import { errorText } from '@/foundation/async/error-text'
import { isGoneStatus } from '@/foundation/network/network-errors'
import type { ChatSession } from '@/foundation/records/chat-records'
import { noteChatProgress } from '../cloud-turn/chat-progress'
import type { MobileClient } from '../mobile-client'
import type { SessionDetail } from '../sessions/session-records'
import { isConnectionFailure, statusOf } from './request-failures'
import { messageOfServer } from './server-message'

/** `gone`: the server no longer has the chat, and neither has this device. */
export type CloudRefreshOutcome = 'ok' | 'gone' | 'network' | 'error'

export interface CloudSessionSyncMembers {
  /** Asks cheaply whether an open chat changed; null when there is nothing new to show. */
  pollCloudSession(sessionId: string): Promise<SessionDetail | null>
  /** Adds the page before the oldest message held; null when there is none. */
  loadOlderMessages(sessionId: string): Promise<SessionDetail | null>
  /** Loads what the server has of the chat, and follows its running turn. Never rejects. */
  _refreshCloudSession(sessionId: string): Promise<CloudRefreshOutcome>
}

interface RemoteChat {
  auth: CloudAuth
  serverSessionId: string
}

export function cloudSessionSyncMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | 'cloudWorkspaceMirror'
    | '_activeTurnSessionIds'
    | '_applyCloudSync'
    | '_cloudSubmitAborts'
    | '_getCloudAuth'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_reconcileCloudTurnStream'
    | '_refreshCloudSession'
    | '_rememberCloudActivity'
    | '_removeLocalCloudSession'
    | '_resolveCloudServerSessionId'
    | '_sessions'
    | '_subscribeCloudTurn'
    | '_toSessionDetail'
  >,
): CloudSessionSyncMembers {
  // Null unless the user is signed in and the chat has a server id, so callers need just one check
  // before they ask the server.
  function remoteOf(session: ChatSession | undefined): RemoteChat | null {
    const auth = client._getCloudAuth()
    const serverSessionId = session && client._resolveCloudServerSessionId(session)
    return auth && serverSessionId ? { auth, serverSessionId } : null
  }

  const isRunning = (sessionId: string) => client._activeTurnSessionIds.has(sessionId)

  function applyAndFollow(sessionId: string, load: CloudTranscriptLoad): void {
    client._applyCloudSync(sessionId, load)
    // Read from the record after the load has been applied, since that can set, replace or end the
    // turn. `lastSeq` tells the subscription how far the chat has got.
    const turn = client._sessions.get(sessionId)?.activeCloudTurn
    if (!turn) return
    const { turnId, streamId, assistantMessageId, lastSeq } = turn
    client._subscribeCloudTurn(sessionId, turnId, streamId, assistantMessageId, lastSeq)
  }

  /** What a poll found when the messages stay as they are. */
  function showActivity(session: ChatSession, activity?: CloudAgentActivity): SessionDetail | null {
    // Without news in the activity there is no notification, and the poll reports nothing new.
    if (!client._rememberCloudActivity(session.id, activity)) return null
    const detail = client._toSessionDetail(session)
    client._notifySessionUpdated(detail)
    return detail
  }

  async function poll(session: ChatSession, remote: RemoteChat): Promise<SessionDetail | null> {
    const { id } = session
    const { auth, serverSessionId } = remote
    // One mark covers both requests below: a change during the probe or during the load makes the
    // poll give up, and the next one starts afresh.
    const progress = noteChatProgress(client, id)
    // A failed probe is kept apart from an empty status: the first ends the poll, the second goes
    // on to load the transcript.
    const status = await probeCloudSessionStatus(auth, serverSessionId).catch(
      () => 'failed' as const,
    )
    if (status === 'failed' || progress() !== 'same') return null
    if (status) {
      client._reconcileCloudTurnStream(id, status.activeTurn?.turnId)
      // Holding revision 7 while the server reports 7 saves the load; 8 leads to it. A chat
      // without messages is loaded even when the revisions agree.
      const isInStep =
        session.cloudTranscript?.revision === status.revision && session.messages.length > 0
      if (isInStep || isRunning(id)) return showActivity(session, status.agentActivity)
    }
    const { cloudTranscript } = session
    const load = await loadCloudTranscript(auth, serverSessionId, cloudTranscript).catch(() => null)
    if (!load || progress() !== 'same') return null
    // The transcript of a running chat is not applied, even when it was loaded, because its stream
    // is filling in the messages; just the stream and the activity are adjusted.
    if (isRunning(id) || !isChangedBy(session, load)) {
      client._reconcileCloudTurnStream(id, load.detail.activeTurn?.turnId)
      return showActivity(session, load.detail.agentActivity)
    }
    applyAndFollow(id, load)
    return client._toSessionDetail(session)
  }

  /** Asks again when the chat moved on meanwhile. A message being sent loads the chat itself. */
  async function loadAndApply(session: ChatSession, remote: RemoteChat): Promise<void> {
    const { auth, serverSessionId } = remote
    // Each round takes a new mark and reads the cursor again, so the repeated request builds on
    // what the chat holds by then. A send that begins between rounds ends the loop with nothing
    // applied.
    while (!client._cloudSubmitAborts.has(session.id)) {
      const progress = noteChatProgress(client, session.id)
      const load = await loadCloudTranscript(auth, serverSessionId, session.cloudTranscript)
      if (progress() === 'gone') return
      if (progress() === 'same') {
        applyAndFollow(session.id, load)
        return
      }
    }
  }

  async function reconcileWorkspace(session: ChatSession, remote: RemoteChat): Promise<void> {
    const ids = { localSessionId: session.id, serverSessionId: remote.serverSessionId }
    // A failure with the files is only logged, so it does not change the outcome of a refresh
    // whose messages did arrive.
    await client.cloudWorkspaceMirror
      .reconcileSession(ids)
      .catch((error) => console.warn('[CloudChat] workspace reconcile failed:', error))
  }

  function classifyFailure(session: ChatSession, error: unknown): CloudRefreshOutcome {
    const status = statusOf(error)
    // This is the one failure that removes the local chat. It rests on a status the server
    // answered with; being out of reach or any other error keeps the record.
    if (isGoneStatus(status)) {
      const { id, serverSessionId } = session
      console.info('[CloudChat] server session gone, removing local', id, serverSessionId, status)
      client._removeLocalCloudSession(id)
      return 'gone'
    }
    if (isConnectionFailure(error)) {
      console.warn('[CloudChat] refresh network error (keeping local):', errorText(error))
      return 'network'
    }
    console.warn('[CloudChat] refresh failed:', error)
    return 'error'
  }

  return {
    async pollCloudSession(sessionId) {
      const session = client._sessions.get(sessionId)
      const remote = session?.cloudChat && remoteOf(session)
      return remote ? poll(session, remote) : null
    },

    async loadOlderMessages(sessionId) {
      const session = client._sessions.get(sessionId)
      const remote = remoteOf(session)
      if (!session?.cloudTranscript || !remote) return null
      const { auth, serverSessionId } = remote
      const { firstOrdinal } = session.cloudTranscript
      const page = await fetchOlderTranscriptPage(auth, serverSessionId, session.cloudTranscript)
      // Read again after the wait, so the page is put before the messages held now, including
      // those that came in meanwhile.
      const { messages, cloudTranscript } = session
      // Another window may have taken the place of the one that the page belongs before.
      const isStillNext = cloudTranscript?.firstOrdinal === firstOrdinal
      // If the page was asked for before ordinal 41 and the window now starts at 21, it no longer
      // fits and is dropped. The record is compared by identity, as the chat may have been removed
      // or replaced under the same id.
      if (!page || !isStillNext || client._sessions.get(sessionId) !== session) return null
      const older = prependOlderTranscriptPage(messages, cloudTranscript, page, messageOfServer)
      session.messages = older.rows
      session.cloudTranscript = older.cursor
      client._persistSessions()
      // Not waited for: the older messages can be shown at once, and a refresh never rejects.
      if (older.needsSync) void client._refreshCloudSession(sessionId)
      return client._toSessionDetail(session)
    },

    async _refreshCloudSession(sessionId) {
      const session = client._sessions.get(sessionId)
      const remote = remoteOf(session)
      if (!session || !remote) return 'error'
      // Fills in an id found by other means, but never replaces one that the record already has.
      session.serverSessionId ||= remote.serverSessionId
      const progress = noteChatProgress(client, sessionId)
      try {
        await loadAndApply(session, remote)
      } catch (error) {
        // If the chat went away during the request, its failure is not looked into, so the record
        // is not removed a second time.
        return progress() === 'gone' ? 'error' : classifyFailure(session, error)
      }
      if (progress() !== 'gone') await reconcileWorkspace(session, remote)
      // Says that loading did not fail, not that something was applied: a send under way or a chat
      // gone meanwhile ends here too.
      return 'ok'
    },
  }
}

function isChangedBy(
  session: ChatSession,
  { cursor, delta, detail }: CloudTranscriptLoad,
): boolean {
  // With a cursor, a new revision counts as a change even without rows: going from 12 to 13 with
  // an empty delta is still applied, so the held revision catches up and later polls can stop at
  // the probe.
  if (cursor) {
    const hasRows = Boolean(delta?.upserts.length || delta?.deletes.length)
    return hasRows || cursor.revision !== session.cloudTranscript?.revision
  }
  // Without a cursor the record's own server marks decide, with the time used just when no
  // revision is given. Both are compared for difference, not order, so a lower revision counts as
  // a change too.
  if (detail.revision !== undefined) return detail.revision !== session.serverRevision
  return detail.updatedAt !== session.serverUpdatedAt
}
