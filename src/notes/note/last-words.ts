import { readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { asText } from '@/foundation/values/json-values'
import { listOf, nonEmptyText, recordReader } from '@/foundation/values/record-reader'

/** What was typed into a note and isn't in its file yet. */
interface LastWords {
  path: string
  /** The text on which the typed one builds. */
  base: string
  text: string
}

const readAll = listOf(
  recordReader<LastWords>({ path: nonEmptyText, base: asText, text: asText }, {}),
)

/** Each account's words come back into its own vault only. */
const keyOf = (vaultRoot: string) => `orbel.mobile.notes.lastWords__${vaultRoot}`

/**
 * A page that is reloaded or closed doesn't live to see its files written. Local storage takes a text
 * at once: there the last words wait for the next start.
 */
export function keepLastWords(vaultRoot: string, words: readonly LastWords[]): void {
  const kept = words.map(({ path, base, text }) => ({ path, base, text }))
  if (kept.length > 0) writeLocal(keyOf(vaultRoot), JSON.stringify(kept))
  else removeLocal(keyOf(vaultRoot))
}

export const keptLastWords = (vaultRoot: string): LastWords[] =>
  readAll(readLocalJson(keyOf(vaultRoot))) ?? []
