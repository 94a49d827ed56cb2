/**
 * What a failure says itself. Where the network may be to blame, users are told `failureText`: it goes by
 * words that may as well stand in the name of a note.
 */
export const errorText = (error: unknown): string =>
  error instanceof Error ? error.message : String(error)
