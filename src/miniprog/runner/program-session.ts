import { failureText } from '@/foundation/network/failure-text'
import { createStore, type Store } from '@/foundation/state/store'
import type { JsonObject } from '@/foundation/values/json-values'
import { buildMiniprogSrcdoc, type MiniprogPageEnv, newBridgeToken } from '../bridge/page-document'
import type { MiniprogDialogRequest, QuestionQueue } from '../bridge/question-queue'
import {
  cacheThenNetwork,
  isTransientNetworkError,
  type OfflineStore,
} from '../offline/cached-fetch'
import { miniprogCacheKeys } from '../offline/offline-cache'
import { OneVersion, type ProgramSource } from '../offline/one-version'
import {
  hasProgramChanged,
  isMiniprogLoginRequired,
  isServerOutdated,
  MiniprogClientError,
} from '../service/client-error'
import type {
  MiniprogBundle,
  MiniprogCapabilityReport,
  MiniprogGrant,
  MiniprogHostKind,
  MiniprogPageDocument,
  ProgramVersion,
} from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

const MINIPROG_READY_TIMEOUT_MS = 15_000
/** How long the next version may keep the user from the one that is here. */
const NEXT_VERSION_TIMEOUT_MS = 4_000

/** One life of a page in its frame; another one has another token. */
export interface PageLoad {
  token: string
  /** Whatever the page does counts as done by this version. */
  version: ProgramVersion
  /** The document of the frame. It stays as it is, though theme and language may change. */
  source: string
  isReady: boolean
  /** It has taken too long to get ready. */
  isSlow: boolean
}

interface ProgramState {
  bundle: MiniprogBundle | null
  page: { name: string; query: JsonObject }
  load: PageLoad | null
  /** The title that the page has given itself. */
  title: string | null
  /** Nothing can be shown, and why. It stands until there is something to show. */
  error: string | null
  /** What the service gave last, for as long as its page has not been on screen. */
  newest: MiniprogBundle | null
  /** The current page, in other words than those on screen. */
  newPage: MiniprogPageDocument | null
  /** When the copy was saved that stands in for the service. */
  cachedAt: number | null
  /** The service has refused the sign-in: each further look would ask the user for another one. */
  mustSignIn: boolean
  report: MiniprogCapabilityReport | null
  grants: MiniprogGrant[]
}

interface Surroundings {
  client: ProgramSource['client']
  store: OfflineStore
  questions: QuestionQueue
  t: MiniprogTranslate
  /** How the user reads, here and now. */
  environment: () => Pick<MiniprogPageEnv, 'tzOffsetMinutes' | 'theme' | 'locale'>
  toast: (text: string) => void
  /** The user would rather not run it. */
  leave: () => void
}

interface StoredBundle extends MiniprogBundle {
  /** The user has heard of the next version. */
  hasSuccessor?: boolean
}

interface LoadOptions {
  /** The page begins anew even if nothing has changed. */
  force?: boolean
  /** The user hasn't asked for it, and need not hear of a failure. */
  background?: boolean
}

export function isHostAllowed(
  { bundle, report }: Pick<ProgramState, 'bundle' | 'report'>,
  host: MiniprogHostKind,
): boolean {
  if (host === 'desktop' || !bundle) return true
  return report?.allowed ?? bundle.manifest.hosts.includes('web')
}

/** The user can see the page, and may be amid something there. */
export const isOnScreen = (load: PageLoad | null): boolean =>
  load !== null && (load.isReady || load.isSlow)

/** Something newer waits for the user. */
export const hasUpdate = ({ bundle, newest, newPage }: ProgramState): boolean =>
  newPage !== null || (newest !== null && newest.updatedAt !== bundle?.updatedAt)

/**
 * The service may have by now what it couldn't give before. A page that runs without a report gets at
 * nothing until there is one.
 */
export const isWorthALook = ({ error, cachedAt, load, report, mustSignIn }: ProgramState) =>
  (error !== null || cachedAt !== null || (load !== null && report === null)) && !mustSignIn

/**
 * One open program: which version and page of it the frame shows, and when that changes. A page runs
 * for the version that it was loaded for, once the user agrees to that version, and never longer.
 */
export class ProgramSession {
  readonly store: Store<ProgramState> = createStore<ProgramState>({
    bundle: null,
    page: { name: '', query: {} },
    load: null,
    title: null,
    error: null,
    newest: null,
    newPage: null,
    cachedAt: null,
    mustSignIn: false,
    report: null,
    grants: [],
  })

  private version: OneVersion | null = null
  /** The one that the user lets run here. */
  private welcome: OneVersion | null = null
  /** Each attempt to open a page; an older one that goes on finds that it is over. */
  private visit = { hasFailed: false }
  /** The program has changed while it opened, since the user last had a say. */
  private hasStartedOver = false
  private slowTimer: ReturnType<typeof setTimeout> | undefined
  private beginTimer: ReturnType<typeof setTimeout> | undefined
  private hasEnded = false
  /** Whose copies are kept. */
  private readonly owner: string

  constructor(
    private readonly pkg: string,
    private readonly host: MiniprogHostKind,
    private readonly around: Surroundings,
  ) {
    this.owner = around.store.owner()
  }

  async loadBundle({ force = false, background = false }: LoadOptions = {}): Promise<void> {
    const { client, store, toast, t } = this.around
    try {
      const result = await cacheThenNetwork<StoredBundle>(
        store,
        miniprogCacheKeys.bundle(this.pkg),
        () => client.bundle(this.pkg),
        ({ value, source }) => {
          if (source === 'network') this.receiveBundle(value, force)
          else if (value.hasSuccessor && !this.version) this.waitForSuccessorOf(value)
          else this.beginWith(value)
        },
        { keeps: false },
      )
      if (this.hasEnded) return
      if (result.source === 'cache') this.beginWith(result.value)
      const cachedAt = result.source === 'cache' ? result.cachedAt : null
      this.store.set({ cachedAt, mustSignIn: false })
    } catch (error) {
      if (this.hasEnded) return
      this.store.set({ mustSignIn: isMiniprogLoginRequired(error) })
      if (background) return
      const isTransient = isTransientNetworkError(error)
      if (this.store.get().bundle) {
        if (!isTransient) toast(failureText(t, error))
      } else {
        const text = isTransient ? t('miniprog.offline_first_open') : failureText(t, error)
        this.store.set({ error: text })
      }
    }
  }

  /** The user wants the page anew, or once more after a failure. */
  reload(): Promise<void> {
    this.store.set({ error: null })
    this.hasStartedOver = false
    const { bundle, load } = this.store.get()
    // The bundle may come from the cache alone, and then would change nothing.
    if (bundle && !load) void this.openPage()
    return this.loadBundle({ force: true })
  }

  navigate(name: string, query: JsonObject): void {
    if (!this.store.get().bundle?.manifest.pages.includes(name)) {
      const text = `Unknown page "${name}".`
      throw new MiniprogClientError(text, { code: 'INVALID_ARGUMENT' })
    }
    this.store.set({ page: { name, query }, title: null })
    void this.openPage()
  }

  applyUpdate(): void {
    const { bundle, newest, newPage } = this.store.get()
    if (newest && newest.updatedAt !== bundle?.updatedAt) this.applyBundle(newest)
    else if (newPage) this.showPage(newPage)
  }

  /** A question of the current page; undefined once that has gone without an answer. */
  ask(question: MiniprogDialogRequest): Promise<boolean | undefined> {
    return this.around.questions.ask(question, this.visit)
  }

  setTitle(title: string): void {
    this.store.set({ title })
  }

  setGrants(grants: MiniprogGrant[]): void {
    this.store.set({ grants })
  }

  /** After the user has changed what the program has to do with. Without an answer the old one stays. */
  async refreshReport(): Promise<void> {
    const { version } = this
    const report = await version?.currentReport().catch(() => null)
    if (report && version === this.version) this.store.set({ report })
  }

  markReady(): void {
    const { load } = this.store.get()
    // A page may say it without end, and the screen is drawn anew each time.
    if (!load || load.isReady) return
    clearTimeout(this.slowTimer)
    this.store.set({ load: { ...load, isReady: true, isSlow: false } })
  }

  end(): void {
    this.hasEnded = true
    clearTimeout(this.beginTimer)
    this.leavePage()
  }

  /** The stored copy is for the start alone: what is on screen is as new, or newer. */
  private beginWith(stored: MiniprogBundle): void {
    clearTimeout(this.beginTimer)
    if (!this.hasEnded && !this.version) this.applyBundle(stored)
  }

  private waitForSuccessorOf(stored: MiniprogBundle): void {
    this.store.set({ title: stored.manifest.name })
    this.beginTimer = setTimeout(() => this.beginWith(stored), NEXT_VERSION_TIMEOUT_MS)
  }

  private receiveBundle(newest: MiniprogBundle, force: boolean): void {
    if (this.hasEnded) return
    const { bundle, load } = this.store.get()
    const isSame = newest.updatedAt === bundle?.updatedAt
    this.store.set({ newest })
    // What the user does in a running page must not end by itself; a failure may.
    if (force || this.visit.hasFailed || (!isSame && !isOnScreen(load))) this.applyBundle(newest)
    else if (isSame) {
      // Its name may be in another language by now.
      this.store.set({ bundle: newest, grants: newest.grants })
      this.keepWhatRuns()
      // It opened while nobody could say what there is to ask.
      if (!this.store.get().report) void this.askLate()
    } else if (bundle) this.keep({ ...bundle, hasSuccessor: true })
  }

  private applyBundle(bundle: MiniprogBundle): void {
    const { pages } = bundle.manifest
    const { page } = this.store.get()
    const { pkg, host, around } = this
    const version: OneVersion = new OneVersion(
      bundle,
      { pkg, host, ...around },
      {
        page: (page) => this.takeNewPage(version, page),
        report: (report) => this.heedLate(version, report),
      },
    )
    this.version = version
    this.store.set({
      bundle,
      page: pages.includes(page.name) ? page : { name: pages[0] ?? '', query: {} },
      grants: bundle.grants,
      title: null,
    })
    void this.openPage()
  }

  /** Offline, the version opens that has run last: there are no pages yet of a newer one. */
  private keepWhatRuns(): void {
    const { newest, load } = this.store.get()
    if (!newest || newest.updatedAt !== load?.version) return
    this.keep(newest)
    this.store.set({ newest: null })
  }

  private keep(bundle: StoredBundle): void {
    const key = miniprogCacheKeys.bundle(this.pkg)
    this.around.store.put(key, bundle, this.owner).catch(() => {})
  }

  /** Ends the page before, with all that it asked, and brings the current one. */
  private async openPage(): Promise<void> {
    const visit = this.leavePage()
    try {
      await this.bringPage(visit)
    } catch (error) {
      visit.hasFailed = true
      if (visit !== this.visit) return
      const mustSignIn = isMiniprogLoginRequired(error)
      this.store.set({ error: this.pageFailure(error), mustSignIn })
    }
  }

  private async bringPage(visit: object): Promise<void> {
    const { version } = this
    if (!version) return
    try {
      if (!(await this.isWelcome(version, visit))) return
      const document = await version.page(this.store.get().page.name)
      if (visit === this.visit) this.showPage(document)
    } catch (error) {
      // The newest version opens in its place. If that has changed as well, somebody is at work on it.
      if (!hasProgramChanged(error) || this.hasStartedOver || visit !== this.visit) throw error
      this.hasStartedOver = true
      const newest = await this.around.client.bundle(this.pkg)
      if (visit === this.visit) this.receiveBundle(newest, true)
    }
  }

  private leavePage() {
    this.around.questions.withdraw(this.visit)
    clearTimeout(this.slowTimer)
    this.visit = { hasFailed: false }
    this.store.set({ load: null, newPage: null })
    return this.visit
  }

  private takeNewPage(version: OneVersion, newPage: MiniprogPageDocument): void {
    const { load, page } = this.store.get()
    if (version !== this.version || !load || newPage.page !== page.name) return
    if (isOnScreen(load)) this.store.set({ newPage })
    else this.showPage(newPage)
  }

  private async askLate(): Promise<void> {
    const { version } = this
    if (!version || version !== this.welcome) return
    this.heedLate(version, await version.report().catch(() => null))
  }

  /** The page goes on beneath a question that comes only now. */
  private heedLate(version: OneVersion, report: MiniprogCapabilityReport | null): void {
    if (!report || version !== this.version || version !== this.welcome) return
    this.heed(report, version, this.visit).catch(() => {})
  }

  /** Whether a version may run here: once the service has said so, and the user if it asks them. */
  private async isWelcome(version: OneVersion, visit: object): Promise<boolean> {
    if (this.welcome !== version) {
      const report = await version.report()
      if (visit === this.visit) await this.heed(report, version, visit)
    }
    return this.welcome === version && visit === this.visit
  }

  private async heed(
    report: MiniprogCapabilityReport | null,
    version: OneVersion,
    visit: object,
  ): Promise<void> {
    const { questions, leave } = this.around
    this.welcome = null
    this.store.set({ report })
    const isAllowed = isHostAllowed(this.store.get(), this.host)
    // There is something else to say now.
    if (!isAllowed || report?.needsConfirm) this.store.set({ error: null })
    if (this.hasEnded || !isAllowed) return
    if (report?.needsConfirm) {
      const isYes = await questions.ask({ kind: 'host', report }, visit)
      if (isYes === false) leave()
      if (!isYes) return
      this.hasStartedOver = false
      // On a slow line it is there by the time that the service has noted the answer. Whatever happens
      // until then, a stored page has its own version beside it.
      version.page(this.store.get().page.name).then(
        () => this.keep(version.bundle),
        () => {},
      )
      const agreed = await version.agreeTo(report)
      if (this.hasEnded || version !== this.version) return
      this.store.set({ report: agreed })
    }
    this.welcome = version
  }

  private showPage(document: MiniprogPageDocument): void {
    const { bundle, page } = this.store.get()
    if (!bundle) return
    // Whatever the document before has asked is over with it.
    if (this.store.get().load) this.leavePage()
    const token = newBridgeToken()
    const { manifest, device, capabilities = [] } = bundle
    const source = buildMiniprogSrcdoc(document, token, {
      host: this.host,
      pkg: manifest.pkg,
      version: manifest.version,
      page: page.name,
      query: page.query,
      ...this.around.environment(),
      ...(device !== undefined && { device }),
      capabilities,
    })
    this.hasStartedOver = false
    this.store.set({
      load: { token, version: bundle.updatedAt, source, isReady: false, isSlow: false },
      newPage: null,
      error: null,
    })
    this.keepWhatRuns()
    this.slowTimer = setTimeout(
      () => this.store.set(({ load }) => ({ load: load && { ...load, isSlow: !load.isReady } })),
      MINIPROG_READY_TIMEOUT_MS,
    )
  }

  private pageFailure(error: unknown): string {
    const { t } = this.around
    if (hasProgramChanged(error)) return t('miniprog.keeps_changing')
    if (isServerOutdated(error)) return t('miniprog.server_outdated')
    return isTransientNetworkError(error) ? t('miniprog.offline_first_open') : failureText(t, error)
  }
}
