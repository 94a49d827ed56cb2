import { failureText } from '@/foundation/network/failure-text'
import { createStore, type Store } from '@/foundation/state/store'
import type { JsonObject } from '@/foundation/values/json-values'
import { buildMiniprogSrcdoc, type MiniprogPageEnv, newBridgeToken } from '../bridge/page-document'
import type { QuestionQueue, RunnerQuestion } from '../bridge/question-queue'
import {
  cacheFirst,
  cacheThenNetwork,
  isTransientNetworkError,
  type OfflineStore,
} from '../offline/cached-fetch'
import { miniprogCacheKeys } from '../offline/offline-cache'
import { isServerOutdated, MiniprogClientError } from '../service/client-error'
import type { MiniprogClient } from '../service/miniprog-client'
import type {
  MiniprogBundle,
  MiniprogCapabilityReport,
  MiniprogGrant,
  MiniprogHostKind,
  MiniprogPageDocument,
} from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

const FETCH_TIMEOUT_MS = 4_000
const PAGE_FRESH_MS = 6 * 60 * 60 * 1000
const READY_TIMEOUT_MS = 15_000

/** One life of a page in its frame; another one has another token. */
export interface PageLoad {
  token: string
  /** The document of the frame. It stays as it is, though theme and language may change. */
  source: string
  isReady: boolean
  /** It has taken too long to get ready. */
  isSlow: boolean
}

export interface ProgramState {
  bundle: MiniprogBundle | null
  page: { name: string; query: JsonObject }
  load: PageLoad | null
  /** The title that the page has given itself. */
  title: string | null
  /** Nothing can be shown, and why. */
  error: string | null
  /** A newer version waits for the user. */
  hasUpdate: boolean
  /** When the copy was saved that stands in for the service. */
  cachedAt: number | null
  report: MiniprogCapabilityReport | null
  grants: MiniprogGrant[]
}

interface Surroundings {
  client: Pick<typeof MiniprogClient, 'bundle' | 'page' | 'capabilities' | 'confirmHost'>
  store: OfflineStore
  questions: QuestionQueue
  t: MiniprogTranslate
  /** How the user reads, here and now. */
  environment: () => Pick<MiniprogPageEnv, 'tzOffsetMinutes' | 'theme' | 'locale'>
  toast: (text: string) => void
  /** The user would rather not run it. */
  leave: () => void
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
    hasUpdate: false,
    cachedAt: null,
    report: null,
    grants: [],
  })

  private pendingBundle: MiniprogBundle | null = null
  private pendingPage: MiniprogPageDocument | null = null
  private readonly documents = new Map<string, MiniprogPageDocument>()
  /** Each attempt to open a page; an older one that goes on finds that it is over. */
  private visit: object = {}
  /** The version that the user lets run here. */
  private welcomeVersion: string | null = null
  private slowTimer: ReturnType<typeof setTimeout> | undefined
  private hasEnded = false

  constructor(
    private readonly pkg: string,
    private readonly host: MiniprogHostKind,
    private readonly around: Surroundings,
  ) {}

  async loadBundle({ force = false, background = false }: LoadOptions = {}): Promise<void> {
    const { client, store, toast, t } = this.around
    try {
      const result = await cacheThenNetwork(
        store,
        miniprogCacheKeys.bundle(this.pkg),
        () => client.bundle(this.pkg),
        ({ value, source }) => this.receiveBundle(value, force && source === 'network', source),
      )
      if (this.hasEnded) return
      this.store.set({ cachedAt: result.source === 'cache' ? result.cachedAt : null })
    } catch (error) {
      if (this.hasEnded || background) return
      const isTransient = isTransientNetworkError(error)
      if (this.store.get().bundle) {
        if (!isTransient) toast(failureText(t, error))
      } else {
        this.fail(isTransient ? t('miniprog.offline_first_open') : failureText(t, error))
      }
    }
  }

  /** The user wants the page anew, or once more after a failure. */
  reload(): Promise<void> {
    this.store.set({ error: null })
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
    this.store.set({ page: { name, query } })
    void this.openPage()
  }

  applyUpdate(): void {
    if (this.pendingBundle) this.applyBundle(this.pendingBundle)
    else if (this.pendingPage) this.showPage(this.pendingPage)
  }

  /** A question of the current page; undefined once that has gone without an answer. */
  ask(question: RunnerQuestion): Promise<boolean | undefined> {
    return this.around.questions.ask(question, this.visit)
  }

  setTitle(title: string): void {
    this.store.set({ title })
  }

  setGrants(grants: MiniprogGrant[]): void {
    this.store.set({ grants })
  }

  setReport(report: MiniprogCapabilityReport): void {
    this.store.set({ report })
  }

  markReady(): void {
    clearTimeout(this.slowTimer)
    this.store.set(({ load }) => ({ load: load && { ...load, isReady: true, isSlow: false } }))
  }

  end(): void {
    this.hasEnded = true
    this.leavePage()
  }

  private receiveBundle(bundle: MiniprogBundle, force: boolean, source: 'cache' | 'network'): void {
    if (this.hasEnded) return
    const { bundle: shown, load } = this.store.get()
    if (shown?.updatedAt === bundle.updatedAt && !force) {
      if (source === 'network') this.store.set({ grants: bundle.grants })
      return
    }
    // What the user does in a running page must not end by itself.
    if (shown && load?.isReady && !force) {
      if (source === 'cache') return
      this.pendingBundle = bundle
      this.store.set({ hasUpdate: true })
      return
    }
    this.applyBundle(bundle)
  }

  private applyBundle(bundle: MiniprogBundle): void {
    const { pages } = bundle.manifest
    const { page } = this.store.get()
    this.pendingBundle = null
    this.store.set({
      bundle,
      page: pages.includes(page.name) ? page : { name: pages[0] ?? '', query: {} },
      grants: bundle.grants,
      title: null,
      error: null,
    })
    void this.openPage()
  }

  /** Ends the page before, with all that it asked, and brings the current one. */
  private async openPage(): Promise<void> {
    const visit = this.leavePage()
    const { bundle, page } = this.store.get()
    if (!bundle) return
    try {
      if (!(await this.isWelcome(bundle, visit)) || visit !== this.visit) return
      const document = await this.loadDocument(bundle, page.name, visit)
      if (visit === this.visit) this.showPage(document)
    } catch (error) {
      if (visit === this.visit) this.fail(this.pageFailure(error))
    }
  }

  private leavePage(): object {
    this.around.questions.withdraw(this.visit)
    clearTimeout(this.slowTimer)
    this.visit = {}
    this.pendingPage = null
    this.store.set({ load: null, hasUpdate: this.pendingBundle !== null })
    return this.visit
  }

  private fail(error: string): void {
    this.store.set({ error })
  }

  /** Whether this version may run here: once the service has said so, and the user if it asks them. */
  private async isWelcome(bundle: MiniprogBundle, visit: object): Promise<boolean> {
    if (this.welcomeVersion === bundle.updatedAt) return true
    const report = await this.readReport(bundle)
    if (visit !== this.visit) return false
    this.store.set({ report })
    if (!isHostAllowed({ bundle, report }, this.host)) return false
    if (report && !(await this.isAgreedTo(report, bundle, visit))) return false
    this.welcomeVersion = bundle.updatedAt
    return true
  }

  /** Null when there is none to be had: then the program may open. */
  private async readReport(bundle: MiniprogBundle): Promise<MiniprogCapabilityReport | null> {
    const { client, store } = this.around
    const decidesAlone = ({ needsConfirm, allowed }: MiniprogCapabilityReport) =>
      !needsConfirm && allowed !== false
    try {
      const { value } = await cacheFirst(
        store,
        miniprogCacheKeys.capabilities(this.pkg, this.host, bundle.updatedAt),
        () => client.capabilities(this.pkg, this.host),
        {
          timeoutMs: FETCH_TIMEOUT_MS,
          freshMs: (report) => (decidesAlone(report) ? Number.POSITIVE_INFINITY : 0),
          onRefresh: (report) => {
            if (this.hasEnded || this.store.get().bundle !== bundle) return
            this.store.set({ report })
            if (decidesAlone(report)) return
            this.welcomeVersion = null
            void this.openPage()
          },
        },
      )
      return value
    } catch {
      return null
    }
  }

  private async isAgreedTo(
    report: MiniprogCapabilityReport,
    bundle: MiniprogBundle,
    visit: object,
  ): Promise<boolean> {
    const { client, store, questions, leave } = this.around
    const confirm = () => client.confirmHost(this.pkg, this.host).catch(() => {})
    if (!report.needsConfirm) {
      if (report.lastHost !== this.host) void confirm()
      return true
    }
    const owner = store.owner()
    const isYes = await questions.ask({ kind: 'host', report }, visit)
    if (isYes === false) leave()
    if (!isYes) return false
    await confirm()
    const agreed = { ...report, lastHost: this.host, needsConfirm: false }
    const key = miniprogCacheKeys.capabilities(this.pkg, this.host, bundle.updatedAt)
    store.put(key, agreed, owner).catch(() => {})
    if (visit === this.visit) this.store.set({ report: agreed })
    return true
  }

  private async loadDocument(
    { updatedAt }: MiniprogBundle,
    page: string,
    visit: object,
  ): Promise<MiniprogPageDocument> {
    const key = `${page}@${updatedAt}`
    const known = this.documents.get(key)
    if (known) return known
    const { client, store } = this.around
    const accept = (document: MiniprogPageDocument) =>
      document.updatedAt === updatedAt && document.page === page
    const { value } = await cacheFirst(
      store,
      miniprogCacheKeys.page(this.pkg, page),
      () => client.page(this.pkg, page),
      {
        accept,
        timeoutMs: FETCH_TIMEOUT_MS,
        freshMs: PAGE_FRESH_MS,
        onRefresh: (document) => {
          const before = this.documents.get(key)
          const isNews = accept(document) && before && before.html !== document.html
          if (visit !== this.visit || !isNews) return
          this.documents.set(key, document)
          if (!this.store.get().load?.isReady) return this.showPage(document)
          this.pendingPage = document
          this.store.set({ hasUpdate: true })
        },
      },
    )
    this.documents.set(key, value)
    return value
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
    this.pendingPage = null
    this.store.set({
      load: { token, source, isReady: false, isSlow: false },
      hasUpdate: this.pendingBundle !== null,
    })
    this.slowTimer = setTimeout(
      () => this.store.set(({ load }) => ({ load: load && { ...load, isSlow: !load.isReady } })),
      READY_TIMEOUT_MS,
    )
  }

  private pageFailure(error: unknown): string {
    const { t } = this.around
    if (isServerOutdated(error)) return t('miniprog.server_outdated')
    return isTransientNetworkError(error) ? t('miniprog.offline_first_open') : failureText(t, error)
  }
}
