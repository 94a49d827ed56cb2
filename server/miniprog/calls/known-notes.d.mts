/**
 * Types for the plain JavaScript module, so that TypeScript can import it.
 */
export function markOf(text: string): string

type Call = (method: string, params: unknown) => Promise<unknown>
export function knowingNotes(call: Call): Call
