import type { IncomingMessage } from 'node:http'
import { finished } from 'node:stream/promises'
import type { HttpBindings } from '@hono/node-server'
import type { MiddlewareHandler } from 'hono'

/** Nobody sends more by mistake. */
const LARGEST_DROPPED_BYTES = 1024 ** 3

/**
 * Browsers send a request again by themselves if it went out on a connection that had been used before
 * and broke ahead of the answer: a message would arrive twice. Streams ask for `keep-alive`, so this
 * comes after them.
 */
export const endConnection: MiddlewareHandler<{ Bindings: HttpBindings }> = async (c, next) => {
  await next()
  await dropRest(c.env.incoming)
  c.header('Connection', 'close')
}

/** Many clients read no answer before all is sent, and find the connection cut if nobody takes it. */
async function dropRest(request: IncomingMessage): Promise<void> {
  const size = Number(request.headers['content-length'])
  if (request.complete || !(size <= LARGEST_DROPPED_BYTES)) return
  request.resume()
  // Who hangs up needs no answer.
  await finished(request).catch(() => undefined)
}
