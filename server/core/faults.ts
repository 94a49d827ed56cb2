import { setTimeout as delay } from 'node:timers/promises'
import type { HttpBindings } from '@hono/node-server'
import type { MiddlewareHandler } from 'hono'

/** What goes wrong with the next requests whose path begins with `path`. */
export interface Fault {
  path: string
  method?: string
  /** How many requests it hits; 1 unless set. */
  times?: number
  delayMs?: number
  /** Answers with this status instead of asking the route. */
  status?: number
  /** The body that goes with the status: an object as JSON, a text as a web page. */
  body?: unknown
  /** Lets the route answer, then cuts the connection after so many bytes of the body. */
  dropAfterBytes?: number
}

/** Failures that tests ask for, each in the order of asking. */
export class Faults {
  private readonly waiting: Fault[] = []

  add(fault: Fault): void {
    this.waiting.push({ times: 1, ...fault })
  }

  clear(): void {
    this.waiting.length = 0
  }

  readonly middleware: MiddlewareHandler<{ Bindings: HttpBindings }> = async (c, next) => {
    const fault = this.take(c.req.method, c.req.path)
    if (!fault) return next()
    if (fault.delayMs) await delay(fault.delayMs)
    if (fault.status) {
      const isPage = typeof fault.body === 'string'
      return new Response(isPage ? String(fault.body) : JSON.stringify(fault.body ?? {}), {
        status: fault.status,
        headers: { 'content-type': isPage ? 'text/html' : 'application/json' },
      })
    }
    await next()
    if (fault.dropAfterBytes !== undefined && c.res.body) {
      const cut = cutAfter(fault.dropAfterBytes, () => c.env.outgoing.destroy())
      c.res = new Response(c.res.body.pipeThrough(cut), c.res)
      // Node's own fetch takes half an answer for a whole one if the connection was to end with it.
      c.res.headers.delete('connection')
    }
  }

  private take(method: string, path: string): Fault | undefined {
    const index = this.waiting.findIndex(
      (fault) => path.startsWith(fault.path) && (fault.method ?? method) === method,
    )
    const fault = this.waiting[index]
    if (!fault) return undefined
    fault.times = (fault.times ?? 1) - 1
    if (fault.times <= 0) this.waiting.splice(index, 1)
    return fault
  }
}

function cutAfter(bytes: number, cut: () => void): TransformStream<Uint8Array, Uint8Array> {
  let left = bytes
  let isCut = false
  return new TransformStream({
    async transform(chunk, controller) {
      if (isCut) return
      controller.enqueue(chunk.subarray(0, left))
      left -= chunk.length
      isCut = left <= 0
      if (!isCut) return
      // The bytes before the cut have to leave first, and a short answer must not end before it.
      await delay(10)
      cut()
    },
  })
}
