import type { HttpBindings } from '@hono/node-server'
import type { Hono } from 'hono'
import type { Account, Accounts, Login } from '../account/accounts.ts'
import type { Settings } from '../settings.ts'
import type { SocketRoutes } from './socket-routes.ts'
import type { StateFolder } from './state-folder.ts'

export type OpenRoutes = Hono<{ Bindings: HttpBindings }>

export type SignedInRoutes = Hono<{
  Bindings: HttpBindings
  Variables: { account: Account; login: Login }
}>

/** What every area builds on. */
export interface ServerCore {
  settings: Settings
  state: StateFolder
  accounts: Accounts
  /** Routes that anybody may call. */
  open: OpenRoutes
  /** Routes for signed-in devices: `c.var.account` and `c.var.login` are set. */
  signedIn: SignedInRoutes
  sockets: SocketRoutes
}
