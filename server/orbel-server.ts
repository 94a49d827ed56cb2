import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import { matchedRoutes } from 'hono/route'
import type { RouterRoute } from 'hono/types'
import { Accounts } from './account/accounts'
import { registerAreas } from './areas'
import { ChatStore } from './chats/chat-store'
import { answerError } from './core/api-error'
import { type Fault, Faults } from './core/faults'
import { MediaStore } from './core/media-store'
import { type DevelopmentPages, serveBuiltPages, serveDevelopmentPages } from './core/pages'
import type { ServerCore } from './core/server-core'
import { SocketRoutes } from './core/socket-routes'
import { StateFolder } from './core/state-folder'
import { endpointModel } from './model/endpoint-model'
import { scriptedModel } from './model/scripted-model'
import type { Settings } from './settings'

const LOOPBACK = '127.0.0.1'

const isEndpoint = ({ path, method }: RouterRoute) => path.startsWith('/api/') && method !== 'ALL'

export interface OrbelServer {
  url: string
  faults: Faults
  /** Cuts all connections and writes the state. */
  stop(): Promise<void>
}

/** Starts everything on one port: the pages, the requests under /api/ and the sockets. */
export async function startOrbelServer(settings: Settings): Promise<OrbelServer> {
  const state = new StateFolder(settings.stateFolder)
  const media = new MediaStore(state)
  const core: ServerCore = {
    settings,
    state,
    accounts: new Accounts(state),
    media,
    chats: new ChatStore(state, media),
    model: settings.model ? endpointModel(settings.model) : scriptedModel(settings.modelPace),
    tools: [],
    instructions: [],
    open: new Hono(),
    signedIn: new Hono(),
    sockets: new SocketRoutes(),
  }
  core.signedIn.use('/api/*', async (c, next) => {
    // Unknown paths answer 404 to everybody.
    if (!matchedRoutes(c).some(isEndpoint)) return next()
    const token = c.req.header('authorization')?.replace(/^Bearer\s+/i, '')
    const { account, login } = core.accounts.authenticate(token)
    c.set('account', account)
    c.set('login', login)
    await next()
  })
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
      state.flush()
    },
  }
}
