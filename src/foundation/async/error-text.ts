/** The text of a failure, for the user to read. */
export const errorText = (error: unknown): string =>
  error instanceof Error ? error.message : String(error)
