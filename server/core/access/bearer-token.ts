import type { Context } from 'hono'

/** The secret by which a request names its account. */
export const bearerToken = (c: Context): string | undefined =>
  c.req.header('authorization')?.replace(/^Bearer\s+/i, '')
