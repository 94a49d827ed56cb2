import type { TurnArtifact } from '@/foundation/records/chat-records'
import { asList, asText, finiteNumber, type JsonObject } from '@/foundation/values/json-values'
import { listOf, nonEmptyText, recordReader } from '@/foundation/values/record-reader'
import type { CloudAuth } from '../http/client-headers'
import { normalizeTurnArtifact } from '../turn-events/parts'
import {
  readMessagesPage,
  readSessionChanges,
  readSessionDetail,
  readSessionStatus,
  readSessionSummary,
} from './cloud-chat-reader'
import type {
  CloudMessagesPage,
  CloudSessionChanges,
  CloudSessionDetail,
  CloudSessionList,
  CloudSessionStatus,
  CloudSessionSummary,
} from './cloud-chat-records'
import { readAnswer, requestCloudChat, sessionPath } from './cloud-chat-request'

interface WindowOptions {
  /** How many rows; without it the server decides. */
  limit?: number
  signal?: AbortSignal
}

const limitQuery = (limit?: number) => (limit ? `&limit=${limit}` : '')

const readCreatedSession = recordReader<{ id: string; llmSessionId?: string }>(
  { id: nonEmptyText },
  { llmSessionId: asText },
)

export async function createCloudSession(
  auth: CloudAuth,
  title = '新对话',
): Promise<{ id: string; llmSessionId?: string }> {
  const session = await requestCloudChat(auth, {
    method: 'POST',
    path: '/api/chat/sessions',
    body: { kind: 'chat', title },
    failure: 'Failed to create cloud session',
  })
  return readAnswer(session, readCreatedSession, 'new cloud session')
}

/** A listing of the wrong shape must fail: read as "no chats", it would clear the phone of them. */
export async function listCloudSessions(
  auth: CloudAuth,
  { page = 1, pageSize = 50, status = 'active' } = {},
): Promise<CloudSessionList> {
  const list = await requestCloudChat<JsonObject>(auth, {
    method: 'GET',
    path: `/api/chat/sessions?page=${page}&pageSize=${pageSize}&status=${status}`,
    failure: 'Failed to list cloud sessions',
  })
  const sessions = readAnswer(list.sessions, listOf(readSessionSummary), 'cloud session list')
  const isWhole = sessions.length === asList(list.sessions).length
  return { sessions, isWhole, totalPages: finiteNumber(list.totalPages) ?? 1 }
}

export async function getCloudSession(
  auth: CloudAuth,
  sessionId: string,
  { limit, signal }: WindowOptions = {},
): Promise<CloudSessionDetail> {
  const detail = await requestCloudChat(auth, {
    method: 'GET',
    path: sessionPath(sessionId, `?window=tail${limitQuery(limit)}`),
    signal,
    failure: 'Failed to load cloud session',
  })
  return readAnswer(detail, readSessionDetail, 'cloud session')
}

export async function getCloudSessionStatus(
  auth: CloudAuth,
  sessionId: string,
  signal?: AbortSignal,
): Promise<CloudSessionStatus> {
  const status = await requestCloudChat(auth, {
    method: 'GET',
    path: sessionPath(sessionId, '/status'),
    signal,
    failure: 'Failed to load cloud session status',
  })
  return readAnswer(status, readSessionStatus, 'cloud session status')
}

export async function getCloudSessionChanges(
  auth: CloudAuth,
  sessionId: string,
  { sinceRevision, fromOrdinal }: { sinceRevision: number; fromOrdinal: number },
  signal?: AbortSignal,
): Promise<CloudSessionChanges> {
  const changes = await requestCloudChat(auth, {
    method: 'GET',
    path: sessionPath(
      sessionId,
      `/changes?sinceRevision=${sinceRevision}&fromOrdinal=${fromOrdinal}`,
    ),
    signal,
    failure: 'Failed to load cloud session changes',
  })
  return readAnswer(changes, readSessionChanges, 'cloud session changes')
}

/** The rows before an ordinal, the newest of them. */
export async function getCloudMessagesPage(
  auth: CloudAuth,
  sessionId: string,
  beforeOrdinal: number,
  { limit = 50, signal }: WindowOptions = {},
): Promise<CloudMessagesPage> {
  const page = await requestCloudChat(auth, {
    method: 'GET',
    path: sessionPath(sessionId, `/messages?before=${beforeOrdinal}${limitQuery(limit)}`),
    signal,
    failure: 'Failed to load cloud messages page',
  })
  return readAnswer(page, readMessagesPage, 'cloud messages page')
}

export async function listCloudArtifacts(
  auth: CloudAuth,
  sessionId: string,
): Promise<{ enabled: boolean; artifacts: TurnArtifact[]; snapshots: unknown[] }> {
  const answer = await requestCloudChat<JsonObject>(auth, {
    method: 'GET',
    path: sessionPath(sessionId, '/artifacts'),
    failure: 'Failed to list cloud artifacts',
  })
  return {
    enabled: Boolean(answer.enabled),
    artifacts: readAnswer(answer.artifacts, listOf(normalizeTurnArtifact), 'cloud artifacts'),
    snapshots: asList(answer.snapshots),
  }
}

export async function postPackComments(
  auth: CloudAuth,
  sessionId: string,
  pack: string,
  comments: unknown,
): Promise<{ artifact: TurnArtifact; appended?: string }> {
  const answer = await requestCloudChat<JsonObject>(auth, {
    method: 'POST',
    path: sessionPath(sessionId, '/packs/comments'),
    body: { pack, comments },
    failure: 'Failed to save comments',
  })
  return {
    artifact: readAnswer(answer.artifact, normalizeTurnArtifact, 'pack comments'),
    appended: asText(answer.appended),
  }
}

export async function deleteCloudSession(auth: CloudAuth, sessionId: string): Promise<void> {
  await requestCloudChat(auth, {
    method: 'DELETE',
    path: sessionPath(sessionId),
    failure: 'Failed to delete cloud session',
  })
}

/** Without an ordinal everything counts as read. */
export async function postSessionRead(
  auth: CloudAuth,
  sessionId: string,
  lastReadOrdinal?: number,
): Promise<CloudSessionSummary> {
  const summary = await requestCloudChat(auth, {
    method: 'POST',
    path: sessionPath(sessionId, '/read'),
    body: { lastReadOrdinal },
    failure: 'Failed to mark cloud session read',
  })
  return readAnswer(summary, readSessionSummary, 'cloud session read')
}

export async function patchCloudSession(
  auth: CloudAuth,
  sessionId: string,
  patch: Record<string, unknown>,
): Promise<CloudSessionSummary> {
  const summary = await requestCloudChat(auth, {
    method: 'PATCH',
    path: sessionPath(sessionId),
    body: patch,
    failure: 'Failed to update cloud session',
  })
  return readAnswer(summary, readSessionSummary, 'cloud session patch')
}

/** Removes a user message and all that follows. */
export async function postSessionRewind(
  auth: CloudAuth,
  sessionId: string,
  userMessageId: string,
): Promise<{ removedMessageCount: number; detail: CloudSessionDetail | null }> {
  const answer = await requestCloudChat<JsonObject>(auth, {
    method: 'POST',
    path: sessionPath(sessionId, '/rewind?window=none'),
    body: { userMessageId },
    failure: 'Failed to rewind cloud session',
  })
  return {
    removedMessageCount: finiteNumber(answer.removedMessageCount) ?? 0,
    detail: readSessionDetail(answer) ?? null,
  }
}
