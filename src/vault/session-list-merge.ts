import { asList, asText, isRecord, type JsonObject } from '@/foundation/values/json-values'

/**
 * One list out of several copies of a profile's chats. Of the copies of one chat the one with more
 * messages wins, then the one changed later, then the one met first.
 */
export function mergeSessionLists(lists: (unknown[] | null)[]): JsonObject[] {
  const merged = new Map<string, JsonObject>()
  for (const session of lists.flatMap((list) => list ?? [])) {
    if (!isRecord(session) || typeof session.id !== 'string' || !session.id) continue
    const known = merged.get(session.id)
    if (!known || isFuller(session, known)) merged.set(session.id, session)
  }
  return [...merged.values()]
}

function isFuller(session: JsonObject, known: JsonObject): boolean {
  const more = asList(session.messages).length - asList(known.messages).length
  return more === 0 ? changedAt(session) > changedAt(known) : more > 0
}

function changedAt(session: JsonObject): number {
  return Date.parse(asText(session.updatedAt) ?? '') || 0
}
