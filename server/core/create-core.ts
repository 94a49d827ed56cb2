import { Hono } from 'hono'
import { matchedRoutes } from 'hono/route'
import type { RouterRoute } from 'hono/types'
import { Accounts } from '../account/accounts'
import { BackgroundTasks } from '../agent/background-tasks'
import { Questions } from '../agent/questions'
import { Turns } from '../agent/turns'
import { UndoLog } from '../agent/undo-log'
import { ChatStore } from '../chats/store'
import { Workspace } from '../chats/workspace'
import { endpointModel } from '../model/endpoint-model'
import { scriptedModel } from '../model/scripted-model'
import type { Settings } from '../settings'
import { bearerToken } from './access/bearer-token'
import { limitBodies } from './access/body-limits'
import { refuseForeignFrames, refuseForeignPages } from './access/foreign-pages'
import type { OpenRoutes, ServerCore, SignedInRoutes } from './server-core'
import { SocketRoutes } from './socket-routes'
import { MediaStore } from './state/media-store'
import { StateFolder } from './state/state-folder'

/**
 * The user is where they open the app or write. An app that lies open somewhere else goes on asking, and
 * marks what comes as read.
 */
const SHOWS_WHERE_THE_USER_IS = /\/(?:devices|turns|mcp)$/

const isEndpoint = ({ path, method }: RouterRoute) => path.startsWith('/api/') && method !== 'ALL'

function signedInRoutes(accounts: Accounts): SignedInRoutes {
  const routes: SignedInRoutes = new Hono()
  routes.use('/api/*', async (c, next) => {
    // Unknown paths answer 404 to everybody.
    if (!matchedRoutes(c).some(isEndpoint)) return next()
    const { account, login } = accounts.authenticate(bearerToken(c))
    if (SHOWS_WHERE_THE_USER_IS.test(c.req.path)) {
      accounts.rememberTimezone(account, c.req.header('x-orbel-timezone'))
    }
    c.set('account', account)
    c.set('login', login)
    await next()
  })
  return routes
}

/** What holds for every request. */
function openRoutes({ writes }: StateFolder): OpenRoutes {
  const routes: OpenRoutes = new Hono()
  // What a request has changed is on the disk before it is answered.
  routes.use(refuseForeignFrames, (_, next) => writes.during(next))
  routes.use('/api/*', refuseForeignPages, limitBodies)
  return routes
}

export function createCore(settings: Settings): ServerCore {
  const state = new StateFolder(settings.stateFolder)
  const accounts = new Accounts(state)
  const media = new MediaStore(state)
  const chats = new ChatStore(state, media)
  const base = {
    settings,
    state,
    accounts,
    media,
    chats,
    workspace: new Workspace(chats, media),
    undoLog: new UndoLog(state, chats),
    questions: new Questions(chats),
    model: settings.model ? endpointModel(settings.model) : scriptedModel(settings.modelPace),
    tools: [],
    deviceTools: [],
    toolRules: [],
    instructions: [],
    open: openRoutes(state),
    signedIn: signedInRoutes(accounts),
    sockets: new SocketRoutes({ hasPageReloader: settings.pages === 'dev' }),
  }
  return { ...base, turns: new Turns(base), tasks: new BackgroundTasks(base) }
}
