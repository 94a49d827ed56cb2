/** What a failure says itself. Users are told `failureText`, which has words for a broken connection. */
export const errorText = (error: unknown): string =>
  error instanceof Error ? error.message : String(error)
