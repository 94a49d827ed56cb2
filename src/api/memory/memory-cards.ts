import {
  asBoolean,
  asText,
  finiteNumber,
  type JsonObject,
  oneOf,
} from '@/foundation/values/json-values'
import {
  idText,
  listOf,
  orElse,
  type Read,
  recordReader,
  timeText,
} from '@/foundation/values/record-reader'
import type { CloudAuth } from '../http/client-headers'
import { ApiCallError, answerOrThrow, requestCloud } from '../http/cloud-request'
import type { Method } from '../http/request'
import { orbelsPath } from '../orbels/cloud-orbel-request'

/** What a card about the user can be the answer to; there is one card for each. */
export const ABOUT_ME_PROFILE_KEYS = [
  'name',
  'language',
  'timezone',
  'location',
  'occupation',
  'birthday',
] as const

/** A short fact that the server keeps about the user. */
export interface MemoryCardItem {
  id: string
  content: string
  key?: string
  visibility: 'private' | 'shared'
  /** What an orbel noted about the user, or what both agreed on. */
  block: 'peer' | 'agreement'
  /** "inferred" when the orbel concluded it by itself. */
  origin: string
  sensitive: boolean
  /** The user edited it: no orbel may change it back. */
  lockedByUser: boolean
  updatedAt: string
  /** Absent on what the user wrote for all orbels. */
  orbelId?: string
  authorName?: string
}

export interface MemoryCardEvent {
  id: string
  action: string
  createdAt: string
  content?: string
  after?: { content?: string }
  /** No later change has overwritten it. */
  undoable?: boolean
}

/** Something among the cards that the user may want to tidy. */
export interface MemoryCardSuggestion {
  type: 'full' | 'conflict' | 'duplicate' | 'stale'
  orbelId?: string
  count?: number
  block?: string
  key?: string
  itemIds?: string[]
}

export interface MemorySharingSettings {
  peerSharingMode: 'own' | 'shared'
  contributeShared: boolean
}

export class MemoryCardApiError extends ApiCallError {
  override readonly name = 'MemoryCardApiError'
}

async function sendMemoryCardRequest(
  auth: CloudAuth,
  method: Method,
  path: string,
  body?: object,
): Promise<JsonObject> {
  const result = await requestCloud(auth, method, `/api/client/memory${path}`, body)
  return answerOrThrow(result, MemoryCardApiError)
}

const readItem = recordReader<MemoryCardItem>(
  {
    id: idText,
    content: orElse(asText, ''),
    visibility: (value) => (value === 'private' ? value : 'shared'),
    block: (value) => (value === 'agreement' ? value : 'peer'),
    origin: orElse(asText, ''),
    sensitive: (value) => value === true,
    lockedByUser: (value) => value === true,
    updatedAt: orElse(timeText, ''),
  },
  { key: asText, orbelId: asText, authorName: asText },
)

const readWrittenEvent = recordReader<MemoryCardEvent>(
  { id: idText, action: orElse(asText, ''), createdAt: orElse(timeText, '') },
  {
    content: asText,
    after: recordReader<{ content?: string }>({}, { content: asText }),
    undoable: asBoolean,
  },
)

/** Some services tell only what the card says after the change. */
const readEvent: Read<MemoryCardEvent> = (value) => {
  const event = readWrittenEvent(value)
  return event && { content: event.after?.content, ...event }
}

const readSuggestion = recordReader<MemoryCardSuggestion>(
  { type: (value) => oneOf(value, ['full', 'conflict', 'duplicate', 'stale']) },
  {
    orbelId: asText,
    count: finiteNumber,
    block: asText,
    key: asText,
    itemIds: listOf(idText),
  },
)

const readSaved = ({ item }: JsonObject): MemoryCardItem => {
  const saved = readItem(item)
  if (!saved) throw new MemoryCardApiError('Invalid memory card payload', 0)
  return saved
}

const itemPath = (id: string) => `/items/${encodeURIComponent(id)}`

interface MemoryCardFilter {
  /** The word "user" stands for the cards that the user wrote for all orbels. */
  orbelId?: string
  block?: string
  includeInactive?: boolean
}

export async function fetchMemoryCardItems(
  auth: CloudAuth,
  { orbelId, block, includeInactive }: MemoryCardFilter = {},
): Promise<MemoryCardItem[]> {
  const query = new URLSearchParams()
  if (orbelId) query.set('orbelId', orbelId)
  if (block) query.set('block', block)
  if (includeInactive) query.set('includeInactive', '1')
  const answer = await sendMemoryCardRequest(auth, 'GET', `/items?${query}`.replace(/\?$/, ''))
  return listOf(readItem)(answer.items) ?? []
}

export async function postMemoryCardItem(
  auth: CloudAuth,
  item: { content: string; key?: string },
): Promise<MemoryCardItem> {
  return readSaved(await sendMemoryCardRequest(auth, 'POST', '/items', item))
}

export async function patchMemoryCardItem(
  auth: CloudAuth,
  id: string,
  patch: Partial<MemoryCardItem>,
): Promise<MemoryCardItem> {
  return readSaved(await sendMemoryCardRequest(auth, 'PATCH', itemPath(id), patch))
}

export async function removeMemoryCardItem(auth: CloudAuth, id: string): Promise<void> {
  await sendMemoryCardRequest(auth, 'DELETE', itemPath(id))
}

export async function fetchMemoryCardItemEvents(
  auth: CloudAuth,
  id: string,
): Promise<MemoryCardEvent[]> {
  const answer = await sendMemoryCardRequest(auth, 'GET', `${itemPath(id)}/events`)
  return listOf(readEvent)(answer.events) ?? []
}

export async function fetchMemoryEvents(
  auth: CloudAuth,
  selector: { turnId: string } | { sessionId: string },
  limit = 100,
): Promise<MemoryCardEvent[]> {
  const query = new URLSearchParams({ ...selector, limit: String(limit) })
  const answer = await sendMemoryCardRequest(auth, 'GET', `/events?${query}`)
  return listOf(readEvent)(answer.events) ?? []
}

export async function postMemoryEventUndo(auth: CloudAuth, eventId: string): Promise<void> {
  await sendMemoryCardRequest(auth, 'POST', `/events/${encodeURIComponent(eventId)}/undo`, {})
}

export async function fetchMemoryCardSuggestions(auth: CloudAuth): Promise<MemoryCardSuggestion[]> {
  const answer = await sendMemoryCardRequest(auth, 'GET', '/suggestions')
  return listOf(readSuggestion)(answer.suggestions) ?? []
}

/** Changes what an orbel shares with the others; the settings are part of its record. */
export async function patchMemorySharing(
  auth: CloudAuth,
  orbelId: string,
  settings: Partial<MemorySharingSettings>,
): Promise<MemorySharingSettings> {
  const result = await requestCloud(auth, 'PATCH', orbelsPath(orbelId), settings)
  const orbel = answerOrThrow(result, MemoryCardApiError)
  return {
    peerSharingMode: orbel.peerSharingMode === 'own' ? 'own' : 'shared',
    contributeShared: orbel.contributeShared !== false,
  }
}
