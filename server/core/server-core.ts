import type { HttpBindings } from '@hono/node-server'
import type { Hono } from 'hono'
import type { Account, Accounts, Login } from '../account/accounts'
import type { AgentKit } from '../agent/agent-tool'
import type { BackgroundTasks } from '../agent/background-tasks'
import type { Questions } from '../agent/questions'
import type { Turns } from '../agent/turns'
import type { UndoLog } from '../agent/undo-log'
import type { ChatStore } from '../chats/store'
import type { Workspace } from '../chats/workspace'
import type { ServerTool } from '../mcp/server-tools'
import type { LanguageModel } from '../model/completion'
import type { Settings } from '../settings'
import type { SocketRoutes } from './socket-routes'
import type { MediaStore } from './state/media-store'
import type { StateFolder } from './state/state-folder'

export type OpenRoutes = Hono<{ Bindings: HttpBindings }>

export type SignedInRoutes = Hono<{
  Bindings: HttpBindings
  Variables: { account: Account; login: Login }
}>

/** What every area builds on. */
export interface ServerCore extends AgentKit {
  settings: Settings
  state: StateFolder
  accounts: Accounts
  media: MediaStore
  chats: ChatStore
  /** The files that agents deliver into their chats. */
  workspace: Workspace
  /** What agents have done to notes and files. */
  undoLog: UndoLog
  /** What agents ask the user. */
  questions: Questions
  /** The running replies; any area may start one. */
  turns: Turns
  /** What agents work on beside their replies; any area may start one. */
  tasks: BackgroundTasks
  model: LanguageModel
  /** Those of the tools that agents on devices may call, too. */
  deviceTools: ServerTool[]
  /** Routes that anybody may call. */
  open: OpenRoutes
  /** Routes for signed-in devices: `c.var.account` and `c.var.login` are set. */
  signedIn: SignedInRoutes
  sockets: SocketRoutes
}
