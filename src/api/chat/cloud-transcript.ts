import type { CloudTranscriptCursor } from '@/foundation/records/chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'
import type { CloudAuth } from '../http/client-headers'
import {
  CloudChatApiError,
  type CloudMessagesPage,
  type CloudSessionChanges,
  type CloudSessionDetail,
  type CloudSessionStatus,
  type CloudTranscriptWindow,
} from './cloud-chat-records'
import {
  getCloudMessagesPage,
  getCloudSession,
  getCloudSessionChanges,
  getCloudSessionStatus,
} from './cloud-sessions'

/** What the server has for a chat, measured against what the client holds. */
export interface CloudTranscriptLoad {
  detail: CloudSessionDetail
  /** Given when only the changes came; the detail then has no messages. */
  delta?: { upserts: ReceivedMessage[]; deletes: { id: string }[] }
  /** Absent when the server sent the whole transcript. */
  cursor?: CloudTranscriptCursor
}

/**
 * Whether a server, by its address, tells changes since a revision. Not known: no entry.
 * Older servers only send whole transcripts.
 */
const deltaCapableServers = new Map<string, boolean>()

const serverKey = (auth: CloudAuth) => auth.webUrl.replace(/\/+$/, '')

/** Asks for the changes since the cursor where the server has them, else for the newest rows. */
export async function loadCloudTranscript(
  auth: CloudAuth,
  sessionId: string,
  cursor?: CloudTranscriptCursor,
  { signal }: { signal?: AbortSignal } = {},
): Promise<CloudTranscriptLoad> {
  const server = serverKey(auth)
  if (cursor && deltaCapableServers.get(server) !== false) {
    const range = { sinceRevision: cursor.revision, fromOrdinal: cursor.firstOrdinal }
    try {
      const changes = await getCloudSessionChanges(auth, sessionId, range, signal)
      deltaCapableServers.set(server, true)
      return readChanges(changes, cursor)
    } catch (error) {
      if (!isAnswerUnusable(error)) throw error
    }
  }
  const detail = await getCloudSession(auth, sessionId, { limit: 50, signal })
  deltaCapableServers.set(server, !!detail.window)
  if (!detail.window) return { detail }
  return { detail, cursor: makeTranscriptCursor(detail.revision ?? 0, detail.window) }
}

function readChanges(
  changes: CloudSessionChanges,
  cursor: CloudTranscriptCursor,
): CloudTranscriptLoad {
  if (changes.reset) {
    const { session, ...current } = changes
    return {
      detail: { ...session, ...current },
      cursor: makeTranscriptCursor(changes.revision, changes.window),
    }
  }
  const { session, upserts, deletes, ...current } = changes
  return {
    detail: { ...session, ...current, messages: [] },
    delta: { upserts, deletes },
    cursor: { ...cursor, revision: changes.revision },
  }
}

/** The cheap question whether anything changed; null when the server may not know the answer. */
export async function probeCloudSessionStatus(
  auth: CloudAuth,
  sessionId: string,
): Promise<CloudSessionStatus | null> {
  const server = serverKey(auth)
  if (!deltaCapableServers.get(server)) return null
  try {
    return await getCloudSessionStatus(auth, sessionId)
  } catch (error) {
    if (!isAnswerUnusable(error)) throw error
    deltaCapableServers.delete(server)
    return null
  }
}

/**
 * Whether another request may succeed where this one failed: the server answered, but did not
 * understand or was not itself. A refusal with a reason and a lost connection are no such cases.
 */
function isAnswerUnusable(error: unknown): boolean {
  if (!(error instanceof CloudChatApiError) || error.code) return false
  if (error.status === 0) return /non-JSON|invalid (JSON|cloud)/i.test(error.message)
  return error.status !== 401 && error.status !== 403
}

function makeTranscriptCursor(
  revision: number,
  { firstOrdinal, hasOlder }: CloudTranscriptWindow,
): CloudTranscriptCursor {
  return { revision, firstOrdinal, hasOlder, rowFormat: 2 }
}

/** The rows before those that the client holds; null when there are none. */
export async function fetchOlderTranscriptPage(
  auth: CloudAuth,
  sessionId: string,
  cursor: CloudTranscriptCursor,
  options?: { limit?: number; signal?: AbortSignal },
): Promise<CloudMessagesPage | null> {
  if (!cursor.hasOlder) return null
  return getCloudMessagesPage(auth, sessionId, cursor.firstOrdinal, options)
}
