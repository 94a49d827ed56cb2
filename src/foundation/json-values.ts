/** Checks for values of unknown shape: server answers, stored records, tool arguments. */

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The trimmed text, or nothing for a blank text and for anything else. */
export function nonEmptyTrimmed(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim() || undefined : undefined
}
