import type { IDBPDatabase } from 'idb'
import { openDatabase } from '@/platform/open-database'
import type { OfflineStore, StoredCopy } from './cached-fetch'

const MINIPROG_CACHE_DB = 'orbel-miniprog-cache'
const MINIPROG_CACHE_STORE = 'entries'
/** Says whose copies the others are. */
const MINIPROG_CACHE_ACCOUNT_KEY = '__account'

/** In characters of JSON. */
const MINIPROG_CACHE_BUDGET = 15 * 1024 * 1024
const PRUNE_AFTER_MS = 2_000

interface Entry extends StoredCopy {
  size: number
}

export const miniprogCacheKeys = {
  list: 'list',
  bundle: (pkg: string) => `bundle:${pkg}`,
  page: (pkg: string, page: string) => `page:${pkg}:${page}`,
  /** Of one version: another one may ask for more. */
  capabilities: (pkg: string, host: string, updatedAt: string) =>
    `caps:${pkg}:${host}:${updatedAt}`,
  settings: (pkg: string) => `settings:${pkg}`,
  tasks: (pkg: string) => `tasks:${pkg}`,
  timers: (pkg: string) => `timers:${pkg}`,
  jobs: (pkg: string) => `jobs:${pkg}`,
  tile: (place: string) => `tile:${place}`,
}

/** Of those there are many; a program without its page couldn't open offline. */
const isTile = (key: IDBValidKey) => String(key).startsWith(miniprogCacheKeys.tile(''))

export interface MiniprogOfflineCache extends OfflineStore {
  /** Forgets all that is kept of one program. */
  removeProgram(pkg: string): Promise<void>
}

const belongsTo = (pkg: string) => {
  const own = new RegExp(`^[a-z]+:${pkg.replaceAll('.', '\\.')}(?::|$)`)
  return (key: IDBValidKey) => own.test(String(key))
}

/** Copies of one account at a time: whoever signs in next finds none of them. */
export class IndexedOfflineStore implements MiniprogOfflineCache {
  private opened: Promise<IDBPDatabase> | null = null
  private check: { account: string; done: Promise<void> } | null = null
  private pruneTimer: ReturnType<typeof setTimeout> | undefined
  /** Of all copies, and never too small: to read through them takes a phone half a second. */
  private largestSize = Number.POSITIVE_INFINITY

  constructor(
    /** Empty while nobody is signed in. */
    readonly owner: () => string,
    private readonly budget = MINIPROG_CACHE_BUDGET,
  ) {}

  async get(key: string): Promise<StoredCopy | null> {
    await this.ensureAccount()
    const entry: Entry | undefined = await (await this.open()).get(MINIPROG_CACHE_STORE, key)
    return entry ? { value: entry.value, savedAt: entry.savedAt } : null
  }

  async put(key: string, value: unknown, owner: string): Promise<void> {
    const account = await this.ensureAccount()
    const size = JSON.stringify(value ?? null).length
    if (!account || account !== owner || owner !== this.owner() || size > this.budget / 4) return
    const entry: Entry = { savedAt: Date.now(), size, value }
    await (await this.open()).put(MINIPROG_CACHE_STORE, entry, key)
    this.largestSize += size
    if (this.largestSize <= this.budget) return
    this.pruneTimer ??= setTimeout(() => {
      this.pruneTimer = undefined
      this.prune().catch(() => {
        this.largestSize = Number.POSITIVE_INFINITY
      })
    }, PRUNE_AFTER_MS)
  }

  async removeProgram(pkg: string): Promise<void> {
    await this.ensureAccount()
    const transaction = (await this.open()).transaction(MINIPROG_CACHE_STORE, 'readwrite')
    const keys = await transaction.store.getAllKeys()
    for (const key of keys.filter(belongsTo(pkg))) void transaction.store.delete(key)
    await transaction.done
  }

  async prune(): Promise<void> {
    const transaction = (await this.open()).transaction(MINIPROG_CACHE_STORE, 'readwrite')
    // What is written meanwhile comes on top of what is counted.
    this.largestSize = 0
    const [keys, entries] = await Promise.all([
      transaction.store.getAllKeys(),
      transaction.store.getAll() as Promise<Entry[]>,
    ])
    const copies = keys
      .map((key, index) => ({ key, savedAt: 0, size: 0, ...entries[index] }))
      .filter(({ key }) => key !== MINIPROG_CACHE_ACCOUNT_KEY)
      .sort((a, b) => Number(isTile(b.key)) - Number(isTile(a.key)) || a.savedAt - b.savedAt)
    let total = copies.reduce((sum, { size }) => sum + size, 0)
    if (total > this.budget) {
      for (const { key, size } of copies) {
        if (total <= this.budget * 0.8) break
        void transaction.store.delete(key)
        total -= size
      }
    }
    await transaction.done
    this.largestSize += total
  }

  /** Empties the store once another user, or nobody, is signed in. */
  private async ensureAccount(): Promise<string> {
    const account = this.owner()
    if (this.check?.account !== account) {
      const check = { account, done: this.handOverTo(account) }
      this.check = check
      check.done.catch(() => {
        if (this.check === check) this.check = null
      })
    }
    await this.check?.done
    return account
  }

  private async handOverTo(account: string): Promise<void> {
    const transaction = (await this.open()).transaction(MINIPROG_CACHE_STORE, 'readwrite')
    const known: Entry | undefined = await transaction.store.get(MINIPROG_CACHE_ACCOUNT_KEY)
    if (known?.value !== account) {
      await transaction.store.clear()
      const entry: Entry = { savedAt: Date.now(), size: 0, value: account }
      await transaction.store.put(entry, MINIPROG_CACHE_ACCOUNT_KEY)
    }
    await transaction.done
  }

  private open(): Promise<IDBPDatabase> {
    const forget = () => {
      this.opened = null
    }
    this.opened ??= openDatabase(MINIPROG_CACHE_DB, {
      upgrade: (created) => void created.createObjectStore(MINIPROG_CACHE_STORE),
      terminated: forget,
    })
    this.opened.catch(forget)
    return this.opened
  }
}

/** For tests, and for web views without a database: lost when the app closes. */
export function createMemoryCache(
  owner: () => string = () => '',
  now: () => number = Date.now,
): MiniprogOfflineCache {
  const copies = new Map<string, StoredCopy>()
  return {
    owner,
    get: async (key) => copies.get(`${owner()}/${key}`) ?? null,
    async put(key, value, keptFor) {
      copies.set(`${keptFor}/${key}`, { value, savedAt: now() })
    },
    async removeProgram(pkg) {
      const isOwn = belongsTo(pkg)
      for (const key of copies.keys()) {
        if (isOwn(key.slice(key.indexOf('/') + 1))) copies.delete(key)
      }
    },
  }
}

export const openOfflineCache = (owner: () => string): MiniprogOfflineCache =>
  'indexedDB' in globalThis ? new IndexedOfflineStore(owner) : createMemoryCache(owner)

/** After its deletion: neither the list nor a link may bring a program back from the cache. */
export async function forgetProgram(cache: MiniprogOfflineCache, pkg: string): Promise<void> {
  const { list } = miniprogCacheKeys
  const owner = cache.owner()
  const copy = await cache.get(list)
  if (Array.isArray(copy?.value)) {
    const others = copy.value.filter((app: { pkg?: string }) => app.pkg !== pkg)
    await cache.put(list, others, owner)
  }
  await cache.removeProgram(pkg)
}
