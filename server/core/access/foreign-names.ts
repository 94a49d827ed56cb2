import { isIP } from 'node:net'
import type { MiddlewareHandler } from 'hono'
import { ApiError } from '../api-error'

export const isLocalName = (hostname: string) =>
  /^(?:.+\.)?localhost$/.test(hostname) || isIP(hostname.replace(/^\[|\]$/g, '')) !== 0

/**
 * Any site can let its own name lead to this computer. Its pages would then count as the server's
 * own, and could sign in with the demo password, which everybody knows.
 */
export const refuseForeignNames: MiddlewareHandler = async (c, next) => {
  const { hostname } = new URL(c.req.url)
  if (isLocalName(hostname)) return next()
  throw new ApiError(
    403,
    `This server is called localhost, not ${hostname}. A proxy in front of it must say so in the Host header.`,
  )
}
