import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import { registerAreas } from './areas'
import { endConnection } from './core/access/end-connection'
import { refuseForeignNames } from './core/access/foreign-names'
import { letPhonesRead } from './core/access/foreign-pages'
import { answerError } from './core/api-error'
import { createCore } from './core/create-core'
import { type Fault, Faults } from './core/faults'
import { isInfoPage, serveInfoPages } from './core/pages/info-pages'
import { serveBuiltPages, serveDevelopmentPages } from './core/pages/pages'
import type { ServerCore } from './core/server-core'
import type { Settings } from './settings'

const LOOPBACK = '127.0.0.1'

export interface OrbelServer {
  url: string
  faults: Faults
  /** Writes the state at once. */
  save(): void
  /** Cuts all connections and writes the state. */
  stop(): Promise<void>
}

/** Starts everything on one port: the pages, the requests under /api/ and the sockets. */
export async function startOrbelServer(settings: Settings): Promise<OrbelServer> {
  // The port comes first: a second server must not touch the state of the one that runs.
  let answer: RequestListener = (_, response) => response.writeHead(503).end()
  const server = createServer((request, response) => answer(request, response))
  await listen(server, settings.port)

  try {
    const core = createCore(settings)
    await registerAreas(core)
    const faults = new Faults()
    answer = getRequestListener(routesOf(core, faults).fetch)
    core.sockets.attach(server)
    const pages = settings.pages === 'dev' ? await serveDevelopmentPages(server) : undefined
    if (pages) {
      const answerRequest = answer
      answer = (request, response) => {
        const { url = '' } = request
        if (url.startsWith('/api/') || isInfoPage(url)) answerRequest(request, response)
        else pages.handle(request, response)
      }
    }
    return {
      url: `http://localhost:${(server.address() as AddressInfo).port}`,
      faults,
      save: () => core.state.flush(),
      async stop() {
        core.sockets.close()
        await Promise.all([close(server), pages?.close()])
        core.state.close()
      },
    }
  } catch (error) {
    await close(server)
    throw error
  }
}

function routesOf(core: ServerCore, faults: Faults): Hono<{ Bindings: HttpBindings }> {
  const app = new Hono<{ Bindings: HttpBindings }>()
  app.onError(answerError)
  app.use(refuseForeignNames)
  if (core.settings.faults) {
    app.post('/api/faults', async (c) => {
      faults.add(await c.req.json<Fault>())
      return c.json({})
    })
    app.use(faults.middleware)
  }
  app.use(endConnection, letPhonesRead)
  app.route('/', core.open)
  app.route('/', core.signedIn)
  // By these words the app tells what this server does not offer from what went wrong.
  app.all('/api/*', (c) => c.json({ error: `Not found: ${c.req.method} ${c.req.path}` }, 404))
  serveInfoPages(app)
  if (core.settings.pages === 'built') serveBuiltPages(app)
  return app
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, LOOPBACK, resolve)
  })
}

function close(server: Server): Promise<void> {
  const closed = new Promise<void>((resolve) => server.close(() => resolve()))
  server.closeAllConnections()
  return closed
}
