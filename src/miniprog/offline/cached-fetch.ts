import { NOT_JSON_ERROR } from '@/api/http/http-result'
import { hasProgramChanged, MiniprogClientError } from '../service/client-error'

/** How often a screen looks whether the service is there again, while a copy or a failure stands in. */
export const RETRY_MS = 10_000

/** How long the network may take where a copy could stand in. */
export const MINIPROG_FETCH_TIMEOUT_MS = 4_000

export interface StoredCopy {
  value: unknown
  savedAt: number
}

/** Keeps the newest copy of what the service answered. */
export interface OfflineStore {
  /** Whose copies it holds now. */
  owner(): string
  get(key: string): Promise<StoredCopy | null>
  /** Keeps nothing for anybody but the owner that the value was fetched for. */
  put(key: string, value: unknown, owner: string): Promise<void>
}

export type CachedFetchResult<Value> =
  { value: Value; source: 'network' } | { value: Value; source: 'cache'; cachedAt: number }

export class RequestTimeoutError extends Error {
  readonly code = 'TIMEOUT'

  constructor() {
    super('The server did not answer in time.')
  }
}

const GATEWAY_STATUSES = [0, 502, 503, 504]

/** A stored copy may stand in: the answer is missing, not negative. */
export function isTransientNetworkError(error: unknown): boolean {
  if (error instanceof RequestTimeoutError) return true
  if (!(error instanceof MiniprogClientError)) return false
  return error.code === 'NETWORK_ERROR' || GATEWAY_STATUSES.includes(error.status ?? -1)
}

/** A store that fails is like an empty one. */
async function cacheGet<Value>(store: OfflineStore, key: string) {
  try {
    const copy = await store.get(key)
    return copy && { value: copy.value as Value, savedAt: copy.savedAt }
  } catch {
    return null
  }
}

/** Gives the fetch with its outcome kept; what comes too late for its user is dropped. */
function keepingFetch<Value>(
  store: OfflineStore,
  key: string,
  fetch: () => Promise<Value>,
  keeps = true,
) {
  const owner = store.owner()
  return async () => {
    const value = await fetch()
    if (value === undefined || value === null) {
      // An empty answer, such as a proxy's, must not take the place of the copy.
      throw new MiniprogClientError(NOT_JSON_ERROR, { status: 0, code: 'NETWORK_ERROR' })
    }
    if (keeps) store.put(key, value, owner).catch(() => {})
    return { value, isCurrent: store.owner() === owner }
  }
}

/** Shows the stored copy at once, and the answer of the network when it comes. */
export async function cacheThenNetwork<Value>(
  store: OfflineStore,
  key: string,
  fetch: () => Promise<Value>,
  emit: (result: CachedFetchResult<Value>) => void,
  /** `keeps` false: whoever takes the answer decides when the stored copy gives way to it. */
  { keeps = true } = {},
): Promise<CachedFetchResult<Value>> {
  const fetchAndKeep = keepingFetch(store, key, fetch, keeps)
  const copy = await cacheGet<Value>(store, key)
  const fromCache = copy && { value: copy.value, source: 'cache' as const, cachedAt: copy.savedAt }
  if (fromCache) emit(fromCache)
  try {
    const { value, isCurrent } = await fetchAndKeep()
    const result = { value, source: 'network' as const }
    if (isCurrent) emit(result)
    return result
  } catch (error) {
    if (fromCache && isTransientNetworkError(error)) return fromCache
    throw error
  }
}

interface CacheFirstOptions<Value> {
  /** Whether a stored copy is of any use. */
  accept?: (value: Value) => boolean
  /** A younger copy answers without waiting for the network. */
  freshMs?: number | ((value: Value) => number)
  /** How long the network may take while there is a copy to fall back on. */
  timeoutMs?: number
  /** What the network brings after the answer. */
  onRefresh?: (value: Value) => void
  now?: () => number
}

/** Gives one answer: a fresh copy, else that of the network, else the copy. */
export async function cacheFirst<Value>(
  store: OfflineStore,
  key: string,
  fetch: () => Promise<Value>,
  { accept, freshMs = 0, timeoutMs, onRefresh, now = Date.now }: CacheFirstOptions<Value> = {},
): Promise<CachedFetchResult<Value>> {
  const fetchAndKeep = keepingFetch(store, key, fetch)
  const stored = await cacheGet<Value>(store, key)
  const copy = stored && (accept?.(stored.value) ?? true) ? stored : null
  const request = fetchAndKeep()
  const goOn = () =>
    void request.then(
      ({ value, isCurrent }) => isCurrent && onRefresh?.(value),
      () => {},
    )

  const lifetime = copy && (typeof freshMs === 'function' ? freshMs(copy.value) : freshMs)
  if (copy && lifetime && now() - copy.savedAt < lifetime) {
    goOn()
    return { value: copy.value, source: 'network' }
  }
  try {
    const { value } = await withTimeout(request, copy ? timeoutMs : undefined)
    return { value, source: 'network' }
  } catch (error) {
    // A copy of a program as it was is just what is asked for.
    if (!copy || !(isTransientNetworkError(error) || hasProgramChanged(error))) throw error
    goOn()
    return { value: copy.value, source: 'cache', cachedAt: copy.savedAt }
  }
}

/** Without a limit above 0 it waits for as long as it takes. */
export function withTimeout<Value>(promise: Promise<Value>, ms = 0): Promise<Value> {
  if (ms <= 0) return promise
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new RequestTimeoutError()), ms)
  })
  return Promise.race([promise, limit]).finally(() => clearTimeout(timer))
}
