import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import { registerAreas } from './areas'
import { answerError } from './core/api-error'
import { createCore } from './core/create-core'
import { type Fault, Faults } from './core/faults'
import { type DevelopmentPages, serveBuiltPages, serveDevelopmentPages } from './core/pages'
import type { Settings } from './settings'

const LOOPBACK = '127.0.0.1'

export interface OrbelServer {
  url: string
  faults: Faults
  /** Cuts all connections and writes the state. */
  stop(): Promise<void>
}

/** Starts everything on one port: the pages, the requests under /api/ and the sockets. */
export async function startOrbelServer(settings: Settings): Promise<OrbelServer> {
  const core = createCore(settings)
  await registerAreas(core)

  const faults = new Faults()
  const app = new Hono<{ Bindings: HttpBindings }>()
  app.onError(answerError)
  if (settings.faults) {
    app.post('/api/faults', async (c) => {
      faults.add(await c.req.json<Fault>())
      return c.json({})
    })
    app.use('/api/*', faults.middleware)
  }
  app.route('/', core.open)
  app.route('/', core.signedIn)
  app.all('/api/*', (c) => c.json({ error: `${c.req.method} ${c.req.path} is not offered` }, 404))
  if (settings.pages === 'built') serveBuiltPages(app)

  let pages: DevelopmentPages | undefined
  const answer = getRequestListener(app.fetch)
  const server = createServer((request, response) => {
    if (pages && !request.url?.startsWith('/api/')) pages.handle(request, response)
    else void answer(request, response)
  })
  core.sockets.attach(server)
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(settings.port, LOOPBACK, resolve)
  })
  if (settings.pages === 'dev') pages = await serveDevelopmentPages(server)

  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    faults,
    async stop() {
      core.sockets.close()
      const closed = new Promise((resolve) => server.close(resolve))
      server.closeAllConnections()
      await Promise.all([closed, pages?.close()])
      core.state.flush()
    },
  }
}
