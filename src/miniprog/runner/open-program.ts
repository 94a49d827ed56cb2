import { failureText } from '@/foundation/network/failure-text'
import type { NetworkStatusState } from '@/foundation/network/reachability'
import { createStore } from '@/foundation/state/store'
import { currentResolvedTheme } from '@/foundation/theme/theme'
import { cutText } from '@/foundation/values/cut-text'
import { type AppMessage, readPageMessage } from '../bridge/bridge-messages'
import { appMethods } from '../bridge/bridge-methods'
import type { MiniprogPageEnv } from '../bridge/page-document'
import { QuestionQueue } from '../bridge/question-queue'
import { CallAbandoned, forwardBridgeCall } from '../bridge/service-calls'
import type { MiniprogServices } from '../miniprog-services'
import { toBridgeError } from '../service/client-error'
import type { MiniprogHostKind, ProgramVersion } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import { ProgramLists } from './program-lists'
import { type PageLoad, ProgramSession } from './program-session'

const MINIPROG_TOAST_MS = 2_600
const MINIPROG_REFRESH_MIN_MS = 30_000
const MINIPROG_LOG_LIMIT = 300
const LONGEST_ENTRY = 600
/** Of one page. A map may honestly want many tiles at once. */
const MOST_OPEN_CALLS = 500

/** Too frequent to tell anything. */
const UNLOGGED = ['log', 'map.tile']

export type MiniprogRunnerTab = 'app' | 'tasks' | 'debug' | 'settings'

export interface MiniprogLogLine {
  id: number
  level: 'call' | 'log' | 'error'
  text: string
  at: number
}

interface ScreenState {
  tab: MiniprogRunnerTab
  /** The page has opened the tab, amid whatever the user does there. */
  isLedByPage: boolean
  toast: string | null
  log: MiniprogLogLine[]
  isOffline: boolean
}

export interface RunnerFacts {
  t: MiniprogTranslate
  locale: MiniprogPageEnv['locale']
  zone: { tz: string; tzOffsetMinutes: number }
  onBack: () => void
}

interface OpenProgramOptions {
  pkg: string
  host: MiniprogHostKind
  /** The page shares its place with the other tabs. */
  compact: boolean
  /** As they are when they are needed. */
  facts: () => RunnerFacts
}

/** The program whose tasks the user has left for a conversation: they come back to the tasks. */
let leftForTask: string | null = null

/** A program that is on screen, with everything around its page. */
export class OpenProgram {
  readonly questions = new QuestionQueue()
  readonly session: ProgramSession
  readonly lists: ProgramLists
  readonly screen
  private lastRefresh = 0
  private lastLogId = 0
  private openCalls = { token: '', count: 0 }
  private toastTimer: ReturnType<typeof setTimeout> | undefined
  private hasEnded = false

  constructor(
    private readonly services: MiniprogServices,
    private readonly options: OpenProgramOptions,
  ) {
    const { client, cache } = services
    const { pkg, host, compact, facts } = options
    this.screen = createStore<ScreenState>({
      tab: compact && leftForTask !== pkg ? 'app' : 'tasks',
      isLedByPage: false,
      toast: null,
      log: [],
      isOffline: false,
    })
    this.lists = new ProgramLists(pkg, client, cache)
    this.session = new ProgramSession(pkg, host, {
      client,
      store: cache,
      questions: this.questions,
      t: (key, variables) => facts().t(key, variables),
      environment: () => ({
        theme: currentResolvedTheme(),
        locale: facts().locale,
        tzOffsetMinutes: facts().zone.tzOffsetMinutes,
      }),
      toast: this.toast,
      leave: () => facts().onBack(),
    })
    // A question lies over the page, and so leads there.
    this.questions.store.subscribe(() => {
      if (compact && this.questions.store.get().shown) this.screen.set({ tab: 'app' })
    })
  }

  get isOpen(): boolean {
    return !this.hasEnded
  }

  start(): void {
    leftForTask = null
    this.lastRefresh = Date.now()
    void this.session.loadBundle()
    this.lists.load()
  }

  end(): void {
    this.hasEnded = true
    clearTimeout(this.toastTimer)
    this.session.end()
    this.lists.end()
  }

  readonly toast = (toast: string): void => {
    if (this.hasEnded) return
    clearTimeout(this.toastTimer)
    this.screen.set({ toast })
    this.toastTimer = setTimeout(() => this.screen.set({ toast: null }), MINIPROG_TOAST_MS)
  }

  /** The user's own choice. What a page asks waits while they look at its settings. */
  chooseTab(tab: MiniprogRunnerTab): void {
    this.screen.set({ tab, isLedByPage: false })
    this.questions.hold(this.options.compact && tab === 'settings')
  }

  /** The conversation of a task takes the place of the program, once it is open. */
  async leaveForTask(open: () => Promise<void>): Promise<void> {
    leftForTask = this.options.pkg
    try {
      await open()
    } catch (error) {
      leftForTask = null
      throw error
    }
  }

  reload(): void {
    this.lastRefresh = Date.now()
    void this.session.reload()
    this.lists.load()
  }

  /** After the program has got other files or data. */
  beginAnew(): void {
    void this.session.loadBundle({ force: true })
    this.lists.load()
  }

  refreshIfStale(): void {
    if (Date.now() - this.lastRefresh >= MINIPROG_REFRESH_MIN_MS) void this.refresh()
  }

  refresh(): Promise<void> {
    this.lastRefresh = Date.now()
    this.lists.load()
    return this.session.loadBundle({ background: true })
  }

  followNetwork({ reachability }: NetworkStatusState): void {
    const wasOffline = this.screen.get().isOffline
    this.screen.set({ isOffline: reachability === 'offline' })
    if (wasOffline && reachability === 'online') void this.refresh()
  }

  /** A message from the frame. `post` sends one back, for as long as the same page is there. */
  receive(data: unknown, post: (message: AppMessage) => void): void {
    const { load } = this.session.store.get()
    const message = load && readPageMessage(data, load.token)
    if (!message) return
    if (message.type === 'ready') this.session.markReady()
    else if (message.type === 'error') this.log('error', message.text)
    else void this.answer(message, load, post)
  }

  private async answer(
    { id, method, params }: { id: number; method: string; params: Record<string, unknown> },
    { token, version }: PageLoad,
    post: (message: AppMessage) => void,
  ): Promise<void> {
    const isThere = () => !this.hasEnded && this.session.store.get().load?.token === token
    const reply = (message: AppMessage) => {
      if (isThere()) post(message)
    }
    if (this.openCalls.token !== token) this.openCalls = { token, count: 0 }
    const { openCalls } = this
    if (openCalls.count === MOST_OPEN_CALLS) {
      const message = `A page can wait for ${MOST_OPEN_CALLS} answers at once.`
      reply({ type: 'result', id, error: { message, code: 'RATE_LIMITED' } })
      return
    }
    openCalls.count += 1
    if (!UNLOGGED.includes(method)) this.log('call', method)
    try {
      const own = appMethods.get(method)
      const page = {
        version,
        isThere,
        emit: (event: unknown) => reply({ type: 'event', id, event }),
      }
      const value = own
        ? await own(params, this.pageSurroundings)
        : await forwardBridgeCall(method, params, page, this.callSurroundings)
      reply({ type: 'result', id, value: value ?? null })
    } catch (error) {
      if (error instanceof CallAbandoned || !isThere()) return
      const failure = toBridgeError(error)
      this.log('error', `${method}: ${failure.message}`)
      // Perhaps because the program has changed: then its next version is to be offered.
      if (failure.code === 'PERMISSION_DENIED') this.refreshIfStale()
      // Most pages show the message to their user.
      const message = failureText(this.options.facts().t, error)
      reply({ type: 'result', id, error: { ...failure, message } })
    } finally {
      openCalls.count -= 1
    }
  }

  private readonly log = (level: MiniprogLogLine['level'], text: string): void => {
    if (this.hasEnded) return
    this.lastLogId += 1
    const line = { id: this.lastLogId, level, text: cutText(text, LONGEST_ENTRY), at: Date.now() }
    this.screen.set(({ log }) => ({ log: [...log, line].slice(-MINIPROG_LOG_LIMIT) }))
  }

  /** What a page does must not pull the user away from what they look at in its place. */
  private readonly openTab = (tab: MiniprogRunnerTab): void => {
    const { tab: open } = this.screen.get()
    const mayLead = this.options.compact ? open === 'app' : open !== 'settings'
    if (!this.hasEnded && mayLead && open !== tab) this.screen.set({ tab, isLedByPage: true })
  }

  private readonly pageSurroundings = {
    toast: this.toast,
    confirm: (text: string) => this.session.ask({ kind: 'confirm', text }),
    navigate: (page: string, query: Record<string, unknown>) => this.session.navigate(page, query),
    setTitle: (title: string) => this.session.setTitle(title),
    log: (text: string) => this.log('log', text),
    openSettings: () => this.openSettings(),
    mapTile: (z: number, x: number, y: number) => this.services.mapTiles.fetch(z, x, y),
  }

  private openSettings(): void {
    this.openTab('settings')
    this.questions.hold(this.options.compact && this.screen.get().tab === 'settings')
  }

  private readonly callSurroundings = {
    call: (method: string, params: unknown, version: ProgramVersion) =>
      this.services.client.call(
        this.options.pkg,
        method,
        params,
        this.options.facts().zone,
        version,
      ),
    askForFolder: (path: string, access: 'read' | 'write') =>
      this.session.ask({ kind: 'grant', path, access }),
    grant: async (path: string, access: 'read' | 'write') =>
      this.session.setGrants(await this.services.client.grant(this.options.pkg, path, access)),
    log: (line: string) => this.log('log', line),
    refresh: (names: string[]) => void this.lists.refresh(names),
    openTab: (tab: 'tasks' | 'settings') => this.openTab(tab),
    onOrbelRequired: () => {
      this.openSettings()
      this.toast(this.options.facts().t('miniprog.orbel_required'))
    },
    serverOutdatedText: () => this.options.facts().t('miniprog.server_outdated'),
  }
}
