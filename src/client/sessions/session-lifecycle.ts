/*
 * Creates, opens and deletes chats in the client's shared `_sessions` map, for chats kept on the
 * device and for cloud chats. The async operations wait for hydration before they touch that map,
 * so stored chats are already in it. Creating a cloud chat links it to the server before its
 * record is added; opening one decides in `openCloudChat` whether the copy held here will do or
 * must be refreshed. Both kinds of removal end in `removeRecord`, and chats leave here as
 * `_toSessionDetail` projections.
 */
import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { findSessionByAnyId } from '@/api/chat/cloud-session-identity'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { MobileClient } from '../mobile-client'
import { chatsOnServer } from './chat-on-server'
import { CLOUD_CHAT_SIGN_IN_REQUIRED, requireCloudChatAuth } from './cloud-chat-access'
import { newChatSession } from './new-session'
import type { AgentBootstrap, SessionDetail } from './session-records'
import { sessionWorkspaceRoot } from './session-workspace-paths'

interface NewSessionOptions {
  title?: string
  cloudChat?: boolean
  modelId?: string
  /** Cloud chats: the server has the chat already. */
  existingServerSessionId?: string
  /** Local chats only. */
  initialMessages?: ChatMessage[]
}

export interface SessionLifecycleMembers {
  createSession(options?: NewSessionOptions): Promise<SessionDetail>
  /** A cloud chat comes as the server has it now, or as it is here while that cannot be asked. */
  getSession(sessionId: string, options?: { forceRefresh?: boolean }): Promise<SessionDetail>
  /**
   * Reads the map without waiting for hydration, so null can also mean that the chats are not
   * loaded yet.
   */
  getSessionSync(sessionId: string): SessionDetail | null
  deleteSession(sessionId: string): Promise<AgentBootstrap>
  /** For a chat whose server copy is gone. */
  _removeLocalCloudSession(sessionId: string, options?: { notify?: boolean }): void
}

export function sessionLifecycleMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | 'cloudWorkspaceMirror'
    | 'getAgentBootstrap'
    | 'pollCloudSession'
    | 'workspaceFS'
    | '_cloudAgentActivity'
    | '_cloudSessionNeedsServerRefresh'
    | '_cutOffLocalTurn'
    | '_deleteCloudSessionOnServer'
    | '_ensureCloudRegistryFresh'
    | '_getCloudAuth'
    | '_hydrateSessions'
    | '_isCloudSessionRecord'
    | '_knownServerSessionIds'
    | '_leaveCloudTurn'
    | '_loadChatSettings'
    | '_notifySessionsListChanged'
    | '_persistSessions'
    | '_refreshCloudSession'
    | '_resolveCloudServerSessionId'
    | '_sessions'
    | '_stopCloudTurnSubscription'
    | '_toSessionDetail'
    | '_touchCloudTranscriptLru'
    | '_whenPersisted'
  >,
): SessionLifecycleMembers {
  const onServer = chatsOnServer(client)

  // Builds the record in memory only. Until `createSession` puts it in the map, a failure leaves
  // nothing behind on the device.
  function recordOfOptions(options: NewSessionOptions): ChatSession {
    const { title, cloudChat = false, modelId, initialMessages = [] } = options
    const { freeChatDefault, pairReorderDefault, showReplyLinksDefault } =
      client._loadChatSettings()
    const session = newChatSession({
      cloudChat,
      freeChatPairReorder: pairReorderDefault,
      showReplyLinks: showReplyLinksDefault,
    })
    if (title) session.title = title
    // A blank model id counts as none: a cloud chat then gets 'auto', while a local chat keeps
    // what `newChatSession` gave it.
    if (modelId || cloudChat) session.modelId = modelId || 'auto'
    // Each message is copied one level deep, so setting a field on the record's message does not
    // change the caller's object. Initial messages of a cloud chat are ignored.
    if (!cloudChat) session.messages = initialMessages.map((message) => ({ ...message }))
    if (freeChatDefault) {
      session.freeChat = true
      // The first cut carries the creation time, so the list accounts for the mode from the chat's
      // very start.
      session.freeChatCuts = [{ at: session.createdAt, freeChat: true }]
    }
    return session
  }

  async function linkToServer(session: ChatSession, existingId?: string): Promise<void> {
    const auth = requireCloudChatAuth(client)
    // Read before the request, because only a value from before the await can show that the
    // account changed during it.
    const epoch = client.accountEpoch
    // `llmSessionId` falls back to the server id. An existing id 's1' gives 's1' for both and
    // sends no create request; a created chat may bring a separate `llmSessionId`.
    const { id, llmSessionId = id }: { id: string; llmSessionId?: string } = existingId
      ? { id: existingId }
      : await onServer.create(auth, session.title)
    // The account that asked for the chat may have signed out in the meantime.
    if (epoch !== client.accountEpoch) throw new Error(CLOUD_CHAT_SIGN_IN_REQUIRED)
    session.serverSessionId = id
    session.llmSessionId = llmSessionId
  }

  // Fails only when there is nothing to show: with three messages held here and a network failure,
  // the chat still opens with those three.
  async function refresh(session: ChatSession): Promise<ChatSession> {
    // Noted before the await, since the refresh may fill this very record.
    const wasEmpty = session.messages.length === 0
    const outcome = await client._refreshCloudSession(session.id)
    // Looked up again, because the refresh may have replaced or removed the record that was passed
    // in.
    const refreshed = client._sessions.get(session.id)
    if (outcome === 'gone' || !refreshed) throw chatGone()
    if (outcome !== 'ok' && wasEmpty && refreshed.messages.length === 0) {
      throw outcome === 'network' ? networkFailed() : loadFailed()
    }
    return refreshed
  }

  // Returns the record to show, which need not be the object passed in. A forced open goes
  // straight to a refresh; otherwise the registry listing gets a chance to show that the copy here
  // is out of date.
  async function openCloudChat(opened: ChatSession, isForced: boolean): Promise<ChatSession> {
    const { id } = opened
    client._touchCloudTranscriptLru(id)
    const serverSessionId = client._resolveCloudServerSessionId(opened)
    // Without a server id nothing can be fetched, so messages held here are shown as they are and
    // an empty chat is reported as a network error.
    if (!serverSessionId) {
      if (opened.messages.length === 0) throw networkFailed()
      return opened
    }
    // The resolved id may come from `llmSessionId`; keeping it on the record lets later steps find
    // it in `serverSessionId`.
    if (!nonEmptyTrimmed(opened.serverSessionId)) opened.serverSessionId = serverSessionId

    // Started here but awaited only further down, so a chat already known to need a refresh does
    // not wait for it.
    const listing = isForced ? undefined : client._ensureCloudRegistryFresh(true)
    // Listing hundreds of chats takes long, and is no reason to wait with one known to be missing.
    if (isForced || client._cloudSessionNeedsServerRefresh(id, opened)) return refresh(opened)
    await listing
    // The listing may have changed the map during the await, so both the record and the need for a
    // refresh are checked afresh.
    const session = client._sessions.get(id)
    if (!session) throw chatGone()
    if (client._cloudSessionNeedsServerRefresh(id, session)) return refresh(session)
    // The messages are stored; what runs in the background, or waits for a review, is not.
    if (!client._cloudAgentActivity.has(id)) client.pollCloudSession(id).catch(() => undefined)
    // Awaited, so the workspace has been reconciled when the chat opens, but a failure is only
    // logged and the chat opens anyway.
    await client.cloudWorkspaceMirror
      .reconcileSession({ localSessionId: id, serverSessionId })
      .catch((error) => console.warn('[CloudChat] workspace reconcile on open failed:', error))
    return session
  }

  // Shared end of both removals. `mayBeEmpty` is passed because the removed chat may have been the
  // last one, which leaves an empty list to write. The write is only queued here; a caller that
  // needs it finished must wait for `_whenPersisted`.
  function removeRecord(sessionId: string): void {
    client._stopCloudTurnSubscription(sessionId)
    client.cloudWorkspaceMirror.clearSession(sessionId)
    client._sessions.delete(sessionId)
    client._persistSessions({ mayBeEmpty: true })
  }

  return {
    async createSession(options = {}) {
      await client._hydrateSessions()
      const session = recordOfOptions(options)
      if (session.cloudChat) {
        // A blank existing id becomes undefined here and so leads to a new chat on the server.
        await linkToServer(session, nonEmptyTrimmed(options.existingServerSessionId))
        // Two requests for one chat of the server end in one record.
        const id = session.serverSessionId ?? ''
        // There is no await between this search and the `set` below, so no other request can add
        // the same chat in between. If a record is found, the new one is dropped along with its
        // title and settings.
        const known = findSessionByAnyId(client._sessions.values(), id)
        if (known) return client._toSessionDetail(known)
      }
      client._sessions.set(session.id, session)
      client._persistSessions()
      // A failure to make the folder does not fail the creation; the workspace methods try again
      // before they use it.
      await client.workspaceFS.mkdir(sessionWorkspaceRoot(session.id)).catch(() => undefined)
      return client._toSessionDetail(session)
    },

    async getSession(sessionId, { forceRefresh = false } = {}) {
      await client._hydrateSessions()
      const session = client._sessions.get(sessionId)
      if (!session) throw new CloudChatApiError('Session not found', 404)
      if (!session.cloudChat) return client._toSessionDetail(session)
      return client._toSessionDetail(await openCloudChat(session, forceRefresh))
    },

    getSessionSync(sessionId) {
      const session = client._sessions.get(sessionId)
      return session ? client._toSessionDetail(session) : null
    },

    async deleteSession(sessionId) {
      await client._hydrateSessions()
      const session = client._sessions.get(sessionId)
      // The server copy goes first: if that call rejects, the local record stays and the deletion
      // can be repeated. An id without a record skips this step and still runs through the cleanup
      // below.
      if (session && client._isCloudSessionRecord(session)) {
        await client._deleteCloudSessionOnServer(sessionId, session)
        client._leaveCloudTurn(sessionId)
      }
      client._cutOffLocalTurn(sessionId, 'stopped')
      removeRecord(sessionId)
      // The write without this chat is awaited before its files go, so that the stored list does
      // not name a chat whose folder was just deleted.
      await client._whenPersisted()
      await client.workspaceFS
        .deleteDirectory(sessionWorkspaceRoot(sessionId))
        .catch(() => undefined)
      return client.getAgentBootstrap()
    },

    // Makes no delete request to the server, and does nothing for an unknown id. With `notify`
    // false, telling the list's listeners is left to the caller.
    _removeLocalCloudSession(sessionId, { notify = true } = {}) {
      if (!client._sessions.has(sessionId)) return
      client._leaveCloudTurn(sessionId)
      removeRecord(sessionId)
      if (notify) client._notifySessionsListChanged()
    },
  }
}

const chatGone = () => new CloudChatApiError('Chat session not found', 404)
const loadFailed = () => new CloudChatApiError('Failed to load cloud session.', 500)
/**
 * Status 0 is no HTTP status, which keeps this case apart from the 404 and 500 errors above.
 */
const networkFailed = () =>
  new CloudChatApiError('Network error. Check your connection and try again.', 0)
