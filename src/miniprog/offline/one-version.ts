import {
  hasProgramChanged,
  MiniprogClientError,
  PROGRAM_HAS_CHANGED,
} from '../service/client-error'
import type { MiniprogClient } from '../service/miniprog-client'
import type {
  MiniprogBundle,
  MiniprogCapabilityReport,
  MiniprogHostKind,
  MiniprogPageDocument,
  ProgramVersion,
} from '../service/records'
import { cacheFirst, MINIPROG_FETCH_TIMEOUT_MS, type OfflineStore } from './cached-fetch'
import { miniprogCacheKeys } from './offline-cache'

const MINIPROG_PAGE_FRESH_MS = 6 * 60 * 60 * 1000

export interface ProgramSource {
  pkg: string
  host: MiniprogHostKind
  client: Pick<MiniprogClient, 'bundle' | 'page' | 'capabilities' | 'confirmHost'>
  store: OfflineStore
}

/**
 * One version of a program, with its pages and what the user has agreed to: nothing of another version
 * ever gets in. Where the service has gone on to one, it fails with `VERSION_CHANGED`.
 */
export class OneVersion {
  private readonly pages = new Map<string, Promise<MiniprogPageDocument>>()
  /** The service has the user's answer. */
  private isAgreed = false

  constructor(
    readonly bundle: MiniprogBundle,
    private readonly from: ProgramSource,
    /** Get what the service says after a stored answer has done for the start. */
    private readonly news: {
      page: (page: MiniprogPageDocument) => void
      report: (report: MiniprogCapabilityReport) => void
    },
  ) {}

  page(name: string): Promise<MiniprogPageDocument> {
    const page = this.pages.get(name) ?? this.bringPage(name)
    this.pages.set(name, page)
    page.catch((error) => {
      // A version that has gone doesn't come back.
      if (!hasProgramChanged(error)) this.pages.delete(name)
    })
    return page
  }

  private async bringPage(name: string): Promise<MiniprogPageDocument> {
    const { pkg, client, store } = this.from
    const { value } = await cacheFirst(
      store,
      miniprogCacheKeys.page(pkg, name),
      async () => this.ofThis(await client.page(pkg, name)),
      {
        accept: ({ updatedAt, page }) => updatedAt === this.bundle.updatedAt && page === name,
        timeoutMs: MINIPROG_FETCH_TIMEOUT_MS,
        freshMs: MINIPROG_PAGE_FRESH_MS,
        onRefresh: async (document) => {
          const before = await this.pages.get(name)
          if (before?.html === document.html) return
          this.pages.set(name, Promise.resolve(document))
          this.news.page(document)
        },
      },
    )
    return value
  }

  /** Null when there is none to be had. */
  async report(): Promise<MiniprogCapabilityReport | null> {
    try {
      const { value } = await cacheFirst(
        this.from.store,
        this.reportKey,
        () => this.currentReport(),
        {
          timeoutMs: MINIPROG_FETCH_TIMEOUT_MS,
          // One that leaves nothing to ask is good for as long as the version.
          freshMs: ({ needsConfirm, allowed }) =>
            needsConfirm || allowed === false ? 0 : Number.POSITIVE_INFINITY,
          onRefresh: this.news.report,
        },
      )
      return value
    } catch (error) {
      if (hasProgramChanged(error)) throw error
      return null
    }
  }

  async currentReport(): Promise<MiniprogCapabilityReport> {
    const { pkg, host, client } = this.from
    const report = await this.ofThis(await client.capabilities(pkg, host))
    // On a slow line it may have been said before the user's answer was there.
    if (this.isAgreed) report.needsConfirm = false
    // The service keeps where a program runs, also when it has nothing to ask.
    const isNewHere = !report.needsConfirm && report.allowed !== false && report.lastHost !== host
    if (isNewHere) this.confirm().catch(() => {})
    return report
  }

  /**
   * The user has read the report, and lets this version run here. Null when the service hasn't heard
   * of it: the program opens all the same, but gets at nothing until they have been asked once more.
   */
  async agreeTo(report: MiniprogCapabilityReport): Promise<MiniprogCapabilityReport | null> {
    const { host, store } = this.from
    const owner = store.owner()
    const agreed = { ...report, lastHost: host, needsConfirm: false }
    try {
      await this.confirm()
      this.isAgreed = true
      store.put(this.reportKey, agreed, owner).catch(() => {})
      return agreed
    } catch (error) {
      if (hasProgramChanged(error)) throw error
      return null
    }
  }

  /** A service that knows no versions would agree to any: so this one has to be there still. */
  private async confirm(): Promise<void> {
    const { pkg, host, client } = this.from
    await this.ofThis({})
    await client.confirmHost(pkg, host, this.bundle.updatedAt)
  }

  /** An answer that names no version is of the one that the program has now. */
  private async ofThis<Answer extends { updatedAt?: ProgramVersion }>(
    answer: Answer,
  ): Promise<Answer> {
    const { pkg, client } = this.from
    const updatedAt = answer.updatedAt ?? (await client.bundle(pkg)).updatedAt
    if (updatedAt === this.bundle.updatedAt) return { ...answer, updatedAt }
    throw new MiniprogClientError('The program has changed.', { code: PROGRAM_HAS_CHANGED })
  }

  private get reportKey(): string {
    const { pkg, host } = this.from
    return miniprogCacheKeys.capabilities(pkg, host, this.bundle.updatedAt)
  }
}
