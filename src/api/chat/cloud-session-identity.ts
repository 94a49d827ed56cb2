import type { ChatSession } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'

/** The ids under which the server knows a chat. Local chats use `llmSessionId` for other things. */
function sessionIdentityIds(session: ChatSession): string[] {
  const ids = [session.serverSessionId, session.cloudChat ? session.llmSessionId : undefined]
  return [...new Set(ids.flatMap((id) => nonEmptyTrimmed(id) ?? []))]
}

export function collectSessionIds(sessions: Iterable<ChatSession>): Set<string> {
  return new Set([...sessions].flatMap(sessionIdentityIds))
}

export function findSessionByAnyId(
  sessions: Iterable<ChatSession>,
  id: string,
): ChatSession | undefined {
  const wanted = id.trim()
  return [...sessions].find((session) => sessionIdentityIds(session).includes(wanted))
}

interface DedupedSessions {
  sessions: ChatSession[]
  removedIds: string[]
  /** From each removed id to the id of the record that stays. */
  replacements: Map<string, string>
}

/**
 * Finds the records of one and the same server chat and keeps the richest of each. It takes over
 * what it lacks of the others' server ids, not their messages: those are the server's anyway.
 */
export function dedupeCloudSessions(records: Iterable<ChatSession>): DedupedSessions {
  const sessions = [...records]
  const replacements = new Map<string, string>()
  for (const group of groupByIdentity(sessions)) {
    const keeper = group.reduce(preferRicherSession)
    for (const other of group) {
      if (other === keeper) continue
      keeper.serverSessionId = mergedId(keeper.serverSessionId, other.serverSessionId)
      keeper.llmSessionId = mergedId(keeper.llmSessionId, other.llmSessionId)
      keeper.cloudChat ||= other.cloudChat || !!other.serverSessionId
      replacements.set(other.id, keeper.id)
    }
  }
  return {
    sessions: sessions.filter((session) => !replacements.has(session.id)),
    removedIds: [...replacements.keys()],
    replacements,
  }
}

const mergedId = (own?: string, other?: string) =>
  nonEmptyTrimmed(own) ? own : (nonEmptyTrimmed(other) ?? own)

/** Records share a group when a chain of shared ids connects them. */
function groupByIdentity(sessions: ChatSession[]): ChatSession[][] {
  const parents = new Map<ChatSession, ChatSession>()
  const rootOf = (session: ChatSession): ChatSession => {
    const parent = parents.get(session)
    return parent ? rootOf(parent) : session
  }

  const carriers = new Map<string, ChatSession>()
  for (const session of sessions) {
    for (const id of sessionIdentityIds(session)) {
      const [own, earlier] = [rootOf(session), rootOf(carriers.get(id) ?? session)]
      if (own !== earlier) parents.set(own, earlier)
      carriers.set(id, session)
    }
  }

  const groups = new Map<ChatSession, ChatSession[]>()
  for (const session of sessions) {
    const root = rootOf(session)
    groups.set(root, [...(groups.get(root) ?? []), session])
  }
  return [...groups.values()]
}

function preferRicherSession(a: ChatSession, b: ChatSession): ChatSession {
  if (a.messages.length !== b.messages.length) return a.messages.length > b.messages.length ? a : b
  return a.updatedAt >= b.updatedAt ? a : b
}

export function lastConversationMessageId(
  rows: readonly { id: string; role?: string }[],
): string | undefined {
  const row = rows.findLast(
    ({ id, role }) => id.trim() && (role === 'user' || role === 'assistant'),
  )
  return row?.id.trim()
}

/** Whether the server has, or had, the chat. */
export const isCloudRecord = (chat: ChatSession | undefined): boolean =>
  Boolean(chat && (chat.cloudChat || nonEmptyTrimmed(chat.serverSessionId)))

export const serverIdOf = (chat: ChatSession): string | undefined =>
  nonEmptyTrimmed(chat.serverSessionId) ?? nonEmptyTrimmed(chat.llmSessionId)
