/*
 * Merges a patch into a catalog and returns a new one: fields the patch leaves out keep their
 * earlier value, and both entry lists go through one helper that removes first and upserts after.
 */
import type { CatalogPatch, HarnessCatalog } from './harness-records'

/** The catalog of a computer after what its patch says. */
export function applyCatalogPatch(before: HarnessCatalog, patch: CatalogPatch): HarnessCatalog {
  // An epoch missing from the patch still moves on by one, so 4 becomes 5.
  return {
    ...before,
    catalogEpoch: patch.catalogEpoch ?? before.catalogEpoch + 1,
    maxConcurrentChatTurns: patch.maxConcurrentChatTurns ?? before.maxConcurrentChatTurns,
    usedSlots: patch.usedSlots ?? before.usedSlots,
    models: patch.models ?? before.models ?? [],
    sessions: changed(before.sessions, patch.removeSessionIds, patch.upsertSessions),
    orbels: changed(before.orbels, patch.removeOrbelIds, patch.upsertOrbels),
  }
}

function changed<Entry extends { id: string }>(
  before: readonly Entry[] = [],
  removedIds: readonly string[] = [],
  upserts: readonly Entry[] = [],
): Entry[] {
  const entries = before.filter(({ id }) => !removedIds.includes(id))
  for (const entry of upserts) {
    const place = entries.findIndex(({ id }) => id === entry.id)
    // A known id keeps its place: a, b with upserts a, c gives a, b, c.
    if (place < 0) entries.push(entry)
    else entries[place] = entry
  }
  return entries
}
