import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** Thrown by any route: the client receives `{ error, code, … }` with this status. */
export class ApiError extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    message: string,
    readonly code?: string,
    readonly details: Record<string, unknown> = {},
  ) {
    super(message)
  }
}

export function answerError(error: Error, c: Context): Response {
  if (error instanceof ApiError) {
    const { status, message, code, details } = error
    return c.json({ error: message, code, ...details }, status)
  }
  // Work for a client that has left is given up, and nobody waits for an answer.
  if (isCutOff(error) && c.req.raw.signal.aborted) return c.body(null)
  console.error(`${c.req.method} ${c.req.path} failed:`, error)
  if ('code' in error && error.code === 'ENOSPC') {
    return c.json({ error: "The server's disk is full." }, 507)
  }
  return c.json({ error: 'The server made a mistake; its console says more.' }, 500)
}

/** Also the end of a request that was still coming in. */
const isCutOff = (error: Error) =>
  error.name === 'AbortError' || ('code' in error && error.code === 'ECONNRESET')
