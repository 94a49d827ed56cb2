/*
 * Turns the records in `_sessions` into the shapes that the screens receive, and answers which
 * chats belong to the cloud and under which server id. `marksOf` builds the part that list rows
 * and details share; `summaryOf` adds counts and times to it, while `_toSessionDetail` adds
 * messages, preferences and, through `cloudPartsOf`, the cloud parts. The projections are built
 * anew on each call, so a caller sees later changes to plain fields only by asking again.
 */
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import { collectSessionIds } from '@/api/chat/cloud-session-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import { APP_VERSION } from '@/foundation/build-config'
import type { ChatSession } from '@/foundation/records/chat-records'
import { lastMessageCreatedAt, laterTimestamp } from '@/foundation/records/session-times'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { MobileClient } from '../mobile-client'
import { knownLastWords } from './last-words'
import type { AgentBootstrap, SessionDetail, SessionMarks, SessionSummary } from './session-records'
import { sessionWorkingDirectory } from './session-workspace-paths'

export interface SessionProjectionMembers {
  getAgentBootstrap(): Promise<AgentBootstrap>
  /**
   * Goes by the `cloudChat` flag alone, whereas `_isCloudSessionRecord` also accepts a record that
   * merely has a server id.
   */
  isCloudChatSession(sessionId: string): boolean
  _toSessionDetail(session: ChatSession): SessionDetail
  _isCloudSessionRecord(session: ChatSession | undefined): boolean
  _resolveCloudServerSessionId(session: ChatSession): string | undefined
  /** Throws unless the chat runs on the server and the account may call it. */
  _requireCloudSessionRemote(sessionId: string): { auth: CloudAuth; serverSessionId: string }
  /** Says whether the activity differs from the one known before. */
  _rememberCloudActivity(sessionId: string, activity?: CloudAgentActivity | null): boolean
  _knownServerSessionIds(): Set<string>
}

export function sessionProjectionMembers(
  client: Pick<
    MobileClient,
    | 'cloudWorkspaceMirror'
    | 'getAvailableModels'
    | '_activeTurnSessionIds'
    | '_cloudAgentActivity'
    | '_hydrateSessions'
    | '_requireCloudAuth'
    | '_sessions'
  >,
): SessionProjectionMembers {
  const isCloudRecord = (session: ChatSession | undefined) =>
    Boolean(session && (session.cloudChat || nonEmptyTrimmed(session.serverSessionId)))

  // The server id wins and blanks count as missing: '' with ' s1 ' as `llmSessionId` gives 's1'. A
  // local chat can have an `llmSessionId` too, so a result here does not prove that the chat is a
  // cloud chat.
  const serverIdOf = (session: ChatSession) =>
    nonEmptyTrimmed(session.serverSessionId) ?? nonEmptyTrimmed(session.llmSessionId)

  // Gives an empty object for a local chat, so that its detail lacks these keys altogether instead
  // of holding them as undefined.
  function cloudPartsOf(session: ChatSession): Partial<SessionDetail> {
    if (!isCloudRecord(session)) return {}
    const { id, cloudChat, cloudTranscript } = session
    const artifacts = client.cloudWorkspaceMirror.getItems(id)
    const snapshots = client.cloudWorkspaceMirror.getSnapshots(id)
    // An empty artifact list is kept, while an empty snapshot list is left out. Activity and older
    // messages depend on the `cloudChat` flag itself, and a false `hasOlder` becomes undefined to
    // fit the type, which allows only true.
    return {
      ...(artifacts && { workspaceArtifacts: artifacts }),
      ...(snapshots.length > 0 && { workspaceSnapshots: snapshots }),
      ...(cloudChat && {
        cloudAgentActivity: client._cloudAgentActivity.get(id),
        hasOlderMessages: cloudTranscript?.hasOlder || undefined,
      }),
    }
  }

  return {
    async getAgentBootstrap() {
      // Without this wait, a call during startup could return a list that lacks stored chats.
      await client._hydrateSessions()
      return {
        appName: 'Orbel Mobile',
        appVersion: APP_VERSION,
        workspaceRoot: '/mobile/workspace',
        models: [],
        skills: [],
        sessions: [...client._sessions.values()].map(summaryOf),
        workspaces: [],
        orbels: [],
        vaultPath: '',
        activeChatSessionIds: [...client._activeTurnSessionIds],
        defaultMainModelId: client.getAvailableModels()[0]?.name ?? '',
        maxConcurrentChatTurns: 1,
      }
    },

    // The comparison with true makes an unknown id, or a record without the flag, give false.
    isCloudChatSession: (sessionId) => client._sessions.get(sessionId)?.cloudChat === true,

    // The messages are passed on by reference, not copied. An empty `freeChatCuts` list is given
    // as undefined, so readers meet one form of "no cuts".
    _toSessionDetail: (session) => ({
      ...marksOf(session),
      kind: 'cli',
      messages: session.messages,
      artifacts: [],
      llmSessionId: session.llmSessionId,
      modelSelection: session.modelSelection,
      orbelRole: session.orbelRole,
      groupHub: session.groupHub,
      freeChat: session.freeChat,
      freeChatCuts: session.freeChatCuts?.length ? session.freeChatCuts : undefined,
      freeChatPairReorder: session.freeChatPairReorder,
      showReplyLinks: session.showReplyLinks,
      showProcess: session.showProcess,
      responseMode: session.responseMode,
      narrationPolicy: session.narrationPolicy,
      ...cloudPartsOf(session),
    }),

    _isCloudSessionRecord: isCloudRecord,
    _resolveCloudServerSessionId: serverIdOf,

    _requireCloudSessionRemote(sessionId) {
      const session = client._sessions.get(sessionId)
      // Becomes false or undefined for an unknown chat, a local chat or one without a server id,
      // and all of these end in the same error. Sign-in is checked only afterwards, so a local
      // chat gets this error even when signed out.
      const serverSessionId = session?.cloudChat && serverIdOf(session)
      if (!serverSessionId) throw new Error('Background jobs are only available in cloud chats.')
      return { auth: client._requireCloudAuth(), serverSessionId }
    },

    _rememberCloudActivity(sessionId, activity) {
      const known = client._cloudAgentActivity.get(sessionId)
      // Compares by content, since an equal activity may arrive as a new object. Null and
      // undefined both stand for no activity, so clearing what was never set returns false.
      if (JSON.stringify(known ?? null) === JSON.stringify(activity ?? null)) return false
      if (activity) client._cloudAgentActivity.set(sessionId, activity)
      else client._cloudAgentActivity.delete(sessionId)
      return true
    },

    _knownServerSessionIds: () => collectSessionIds(client._sessions.values()),
  }
}

/**
 * Fills gaps while projecting and leaves the record itself unchanged. A record 'a' with blank
 * workspace fields gets workspace 'a' and directory 'workspace/sessions/a'; a blank model reads
 * 'auto' for a cloud chat and '' for a local one.
 */
function marksOf(session: ChatSession): SessionMarks {
  const { id, cloudChat } = session
  return {
    id,
    title: session.title,
    createdAt: session.createdAt,
    updatedAt: session.updatedAt,
    workspaceId: session.workspaceId || id,
    workingDirectory: session.workingDirectory || sessionWorkingDirectory(id),
    modelId: session.modelId || (cloudChat ? 'auto' : ''),
    pinnedAt: session.pinnedAt ?? null,
    archivedAt: session.archivedAt ?? null,
    cloudChat,
    serverSessionId: session.serverSessionId,
    orbelId: session.orbelId,
    miniprogTask: session.miniprogTask,
    channelLane: session.channelLane,
    lastOrdinal: session.lastOrdinal,
    lastReadOrdinal: session.lastReadOrdinal,
    hasUnread: session.hasUnread,
  }
}

/**
 * The server's time is weighed against the last message held here, because the local messages may
 * lag behind: a message of 1 January and a server time of 2 January give 2 January. `messageCount`
 * counts only the messages held here.
 */
function summaryOf(session: ChatSession): SessionSummary {
  const lastMessageAt = lastMessageCreatedAt(session.messages)
  return {
    ...marksOf(session),
    messageCount: session.messages.length,
    lastWords: knownLastWords(session),
    lastMessageAt: laterTimestamp(session.serverLastMessageAt, lastMessageAt),
  }
}
