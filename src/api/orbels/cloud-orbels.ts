import {
  asList,
  asText,
  finiteNumber,
  type JsonObject,
  nonEmptyTrimmed,
} from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { type CloudOrbelCatalog, normalizeCloudOrbelCatalog } from './cloud-orbel-catalog'
import {
  type CloudOrbelRecord,
  normalizeCloudOrbelRecord,
  type StyleTrait,
} from './cloud-orbel-records'
import { CloudOrbelApiError, orbelsPath, requestOrbels } from './cloud-orbel-request'

export interface CloudOrbelPageQuery {
  page?: number
  pageSize?: number
  status?: CloudOrbelRecord['status']
  /** In which language the server names its own orbels. */
  locale?: string
}

export interface CloudOrbelPage {
  orbels: CloudOrbelRecord[]
  page: number
  pageSize: number
  totalCount: number
  totalPages: number
  /** No page follows. */
  complete: boolean
}

export async function fetchCloudOrbelPage(
  auth: CloudAuth,
  query: CloudOrbelPageQuery = {},
): Promise<CloudOrbelPage> {
  const page = Math.max(1, query.page ?? 1)
  const pageSize = Math.min(100, Math.max(1, query.pageSize ?? 30))
  const status = query.status ?? 'active'
  const members = new URLSearchParams({ page: String(page), pageSize: String(pageSize) })
  if (status === 'archived') members.set('status', status)
  else if (query.locale) members.set('locale', query.locale)

  const answer = await requestOrbels(auth, 'GET', `${orbelsPath()}?${members}`)
  const entries = asList(answer.orbels)
  const orbels = entries.flatMap(readListedOrbel).filter((orbel) => orbel.status === status)
  const totalPages = finiteNumber(answer.totalPages)
  const totalCount = finiteNumber(answer.totalCount)
  const answeredPage = finiteNumber(answer.page)
  if (totalPages === undefined && totalCount === undefined && answeredPage === undefined) {
    const count = entries.length
    const whole = { page: 1, pageSize: count || pageSize, totalCount: count, totalPages: 1 }
    return { orbels, ...whole, complete: true }
  }
  const shown = answeredPage ?? page
  const pages = Math.max(1, totalPages ?? 1)
  return {
    orbels,
    page: shown,
    pageSize: finiteNumber(answer.pageSize) ?? pageSize,
    totalCount: Math.max(orbels.length, totalCount ?? 0),
    totalPages: pages,
    complete: shown >= pages || entries.length === 0,
  }
}

/** One broken entry must not hide the others. */
function readListedOrbel(value: unknown): CloudOrbelRecord[] {
  const orbel = normalizeCloudOrbelRecord(value)
  if (typeof orbel !== 'string') return [orbel]
  console.warn('[cloud-orbel] skipping invalid list entry:', orbel)
  return []
}

/** Nobody has so many orbels: a server that names more pages is wrong. */
const MAX_PAGES = 40

export async function fetchAllCloudOrbels(
  auth: CloudAuth,
  query: Pick<CloudOrbelPageQuery, 'status' | 'locale'> = {},
): Promise<CloudOrbelRecord[]> {
  const first = await fetchCloudOrbelPage(auth, { ...query, pageSize: 50 })
  const { orbels, pageSize } = first
  const lastPage = Math.min(first.totalPages, MAX_PAGES)
  let { complete } = first
  for (let page = 2; page <= lastPage && !complete; page++) {
    const next = await fetchCloudOrbelPage(auth, { ...query, page, pageSize })
    orbels.push(...next.orbels)
    complete = next.complete
  }
  return orbels
}

export function fetchArchivedCloudOrbels(auth: CloudAuth): Promise<CloudOrbelRecord[]> {
  return fetchAllCloudOrbels(auth, { status: 'archived' })
}

/** Whoever waits for it may ask again much earlier; a late answer is welcome all the same. */
const CATALOG_LIMIT_MS = 60_000

export async function fetchCloudOrbelCatalog(auth: CloudAuth): Promise<CloudOrbelCatalog> {
  const path = `${orbelsPath()}/catalog`
  const answer = await requestOrbels(auth, 'GET', path, undefined, CATALOG_LIMIT_MS)
  return normalizeCloudOrbelCatalog(answer)
}

export interface NewCloudOrbel {
  name: string
  avatarId: string
  soul: string
  soulTemplateId?: string
  styleTraits?: StyleTrait[]
  skillIds?: string[]
  previewGreeting?: string
  locale?: string
  dreamingEnabled?: boolean
  timersEnabled?: boolean
}

export interface CreatedCloudOrbel {
  orbel: CloudOrbelRecord
  homeSessionId: string
}

export async function postCloudOrbel(
  auth: CloudAuth,
  input: NewCloudOrbel,
): Promise<CreatedCloudOrbel> {
  const answer = await requestOrbels(auth, 'POST', orbelsPath(), input)
  const orbel = orbelOrThrow(answer.orbel, 'create')
  const homeSessionId = nonEmptyTrimmed(answer.homeSessionId) ?? orbel.homeSessionId
  if (homeSessionId) return { orbel: { ...orbel, homeSessionId }, homeSessionId }
  throw new CloudOrbelApiError('Cloud Orbel create response missing homeSessionId', 0)
}

export async function fetchCloudOrbel(auth: CloudAuth, id: string): Promise<CloudOrbelRecord> {
  return orbelOrThrow(await requestOrbels(auth, 'GET', orbelsPath(id)), 'get')
}

export async function patchCloudOrbel(
  auth: CloudAuth,
  id: string,
  patch: Partial<CloudOrbelRecord>,
): Promise<CloudOrbelRecord> {
  return orbelOrThrow(await requestOrbels(auth, 'PATCH', orbelsPath(id), patch), 'update')
}

/** The record that an answer has to hold. */
export function orbelOrThrow(value: unknown, operation: string): CloudOrbelRecord {
  const orbel = normalizeCloudOrbelRecord(value)
  if (typeof orbel !== 'string') return orbel
  throw new CloudOrbelApiError(`Invalid cloud Orbel payload (${operation}: ${orbel})`, 0)
}

interface ArchivedCloudOrbel {
  id: string
  status: 'archived'
  homeSessionId: string | null
}

export async function postCloudOrbelArchive(
  auth: CloudAuth,
  id: string,
): Promise<ArchivedCloudOrbel> {
  const answer = await requestOrbels(auth, 'POST', orbelsPath(id, '/archive'), {})
  return { ...readIds(answer, id), status: 'archived' }
}

interface DeletedCloudOrbel {
  id: string
  deleted: true
  homeSessionId: string | null
  sessionsDeleted: number
  imagesDeleted: number
  artifactsDeleted: number
}

export async function removeCloudOrbel(auth: CloudAuth, id: string): Promise<DeletedCloudOrbel> {
  const answer = await requestOrbels(auth, 'DELETE', orbelsPath(id))
  return {
    ...readIds(answer, id),
    deleted: true,
    sessionsDeleted: finiteNumber(answer.sessionsDeleted) ?? 0,
    imagesDeleted: finiteNumber(answer.imagesDeleted) ?? 0,
    artifactsDeleted: finiteNumber(answer.artifactsDeleted) ?? 0,
  }
}

function readIds(answer: JsonObject, askedId: string) {
  return {
    id: asText(answer.id) ?? askedId,
    homeSessionId: asText(answer.homeSessionId) ?? null,
  }
}
