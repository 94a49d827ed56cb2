import type { CloudSessionSummary } from '@/api/chat/cloud-chat-records'
import { isAutoModelId, toOnlineModelId } from '@/foundation/models/model-choice'
import type { ChatSession } from '@/foundation/records/chat-records'
import { ownTitle } from '@/foundation/records/own-title'
import { applySessionChatPrefs } from '@/foundation/records/session-chat-prefs'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { newChatSession } from '../chats/new-session'

/** "auto" has no prefix in the records of chats. */
export const storedModelId = (modelId: string) => (isAutoModelId(modelId) ? 'auto' : modelId)

/** Takes over what listings and transcripts both say of a chat. What they leave out stays. */
export function takeServerMarks(session: ChatSession, summary: CloudSessionSummary): void {
  session.cloudChat = true
  session.orbelId ||= nonEmptyTrimmed(summary.orbelId)
  if (typeof summary.modelSelection === 'boolean') session.modelSelection = summary.modelSelection
  if (summary.lastMessageAt) session.serverLastMessageAt = summary.lastMessageAt
  if (summary.messageCount !== undefined) session.serverMessageCount = summary.messageCount
  if (summary.lastOrdinal !== undefined) session.lastOrdinal = summary.lastOrdinal
  if (typeof summary.lastReadOrdinal === 'number') {
    session.lastReadOrdinal = summary.lastReadOrdinal
  }
  if (typeof summary.hasUnread === 'boolean') session.hasUnread = summary.hasUnread
  applySessionChatPrefs(session, summary)
}

/** The record of a chat that this device did not have; its messages come when it is opened. */
export function sessionOfListing(summary: CloudSessionSummary): ChatSession {
  const time = summary.updatedAt ?? summary.createdAt ?? new Date().toISOString()
  const session = newChatSession({
    ...(summary.title && { title: summary.title }),
    createdAt: summary.createdAt ?? time,
    updatedAt: summary.updatedAt ?? time,
    archivedAt: summary.status === 'archived' ? time : null,
    cloudChat: true,
    serverSessionId: summary.id,
    llmSessionId: summary.id,
    modelId: storedModelId(toOnlineModelId(summary.modelId) ?? 'auto'),
  })
  takeServerMarks(session, summary)
  return session
}

/** Says whether anything changed: a listing comes every few seconds, mostly without news. */
export function updateFromListing(session: ChatSession, summary: CloudSessionSummary): boolean {
  const marks = () => JSON.stringify({ ...session, messages: undefined })
  const before = marks()
  session.serverSessionId = nonEmptyTrimmed(session.serverSessionId) ?? summary.id
  session.llmSessionId = nonEmptyTrimmed(session.llmSessionId) ?? summary.id
  // A chat is named after its first message has come, and at times after its first reply.
  session.title = ownTitle(summary.title) ?? session.title
  takeServerMarks(session, summary)
  return marks() !== before
}
