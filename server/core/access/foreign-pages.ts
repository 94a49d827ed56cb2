import type { MiddlewareHandler } from 'hono'
import { cors } from 'hono/cors'
import { ApiError } from '../api-error'
import { isLocalName } from './foreign-names'

/**
 * As the web view of a phone calls its pages. `http://localhost` is not among them: in a browser, that
 * is whatever runs on port 80 of this computer.
 */
const PHONE_ORIGINS = ['capacitor://localhost', 'https://localhost']

/** Without it, the web view keeps the answers from the app. */
export const letPhonesRead: MiddlewareHandler = cors({
  origin: PHONE_ORIGINS,
  exposeHeaders: ['*'],
})

/** Whether a request comes from a page that this server has not sent out itself. */
export function isForeignPage(origin: string | undefined, host: string): boolean {
  const here = `http://${host}`
  if (!URL.canParse(here) || !isLocalName(new URL(here).hostname)) return true
  if (origin === undefined || PHONE_ORIGINS.includes(origin)) return false
  return !URL.canParse(origin) || new URL(origin).host !== host
}

/** Any site that is open beside the app could register accounts here, or speak for the user. */
export const refuseForeignPages: MiddlewareHandler = async (c, next) => {
  if (isForeignPage(c.req.header('origin'), new URL(c.req.url).host)) {
    throw new ApiError(403, 'Pages of other sites may not use this server', 'FOREIGN_ORIGIN')
  }
  await next()
}

/** Inside a page of another site, the user could be led to press what they don't see. */
export const refuseForeignFrames: MiddlewareHandler = async (c, next) => {
  await next()
  if (c.res.headers.has('content-security-policy')) return
  c.header('Content-Security-Policy', "frame-ancestors 'self'")
}
