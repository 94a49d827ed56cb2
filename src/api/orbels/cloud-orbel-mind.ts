import {
  asBoolean,
  asPlainObject,
  asText,
  finiteNumber,
  type JsonObject,
  oneOf,
} from '@/foundation/values/json-values'
import {
  listOf,
  nonEmptyText,
  orElse,
  recordReader,
  timeText,
} from '@/foundation/values/record-reader'
import type { CloudAuth } from '../http/client-headers'
import { type CloudOrbelRecord, normalizeCloudOrbelRecord } from './cloud-orbel-records'
import { orbelsPath, requestOrbels } from './cloud-orbel-request'
import { orbelOrThrow } from './cloud-orbels'

export interface CloudOrbelMemoryFile {
  relativePath: string
  group: 'memory' | 'journal' | 'side' | 'scratch'
  size: number
  mtimeMs: number
  /** Whether a nap or dreaming has taken it in. */
  merged?: boolean
}

export interface CloudOrbelMemory {
  orbelId: string
  activity?: CloudOrbelRecord['memoryActivity']
  lastNapAt?: string
  lastDreamingAt?: string
  lastDreamingSuccessDay?: string
  files: CloudOrbelMemoryFile[]
}

const readFiles = listOf(
  recordReader<CloudOrbelMemoryFile>(
    {
      relativePath: nonEmptyText,
      // A kind of file that this app does not know yet can be read all the same.
      group: orElse((value) => oneOf(value, ['memory', 'journal', 'side']), 'scratch'),
      size: orElse(finiteNumber, 0),
      mtimeMs: orElse(finiteNumber, Number.NaN),
    },
    { merged: asBoolean },
  ),
)

export interface CloudOrbelDetails {
  orbel: CloudOrbelRecord
  soul: string
  memory: CloudOrbelMemory
}

export async function fetchCloudOrbelDetails(
  auth: CloudAuth,
  id: string,
): Promise<CloudOrbelDetails> {
  const answer = await requestOrbels(auth, 'GET', orbelsPath(id, '/details'))
  const orbel = orbelOrThrow(answer.orbel, 'details')
  const memory = readMemory(asPlainObject(answer.memory) ?? {}, orbel.id)
  return { orbel, soul: asText(answer.soul) ?? '', memory }
}

/** The text that tells an orbel who it is. */
export async function fetchCloudOrbelSoul(auth: CloudAuth, id: string): Promise<string> {
  const answer = await requestOrbels(auth, 'GET', orbelsPath(id, '/soul'))
  return asText(answer.soul) ?? ''
}

export async function saveCloudOrbelSoul(
  auth: CloudAuth,
  id: string,
  soul: string,
  locale: string,
): Promise<{ soul: string; orbel?: CloudOrbelRecord }> {
  const answer = await requestOrbels(auth, 'PUT', orbelsPath(id, '/soul'), { soul, locale })
  const orbel = normalizeCloudOrbelRecord(answer.orbel)
  return {
    soul: asText(answer.soul) ?? soul,
    orbel: typeof orbel === 'string' ? undefined : orbel,
  }
}

export async function fetchCloudOrbelMemory(
  auth: CloudAuth,
  id: string,
): Promise<CloudOrbelMemory> {
  return readMemory(await requestOrbels(auth, 'GET', orbelsPath(id, '/memory')), id)
}

function readMemory(answer: JsonObject, orbelId: string): CloudOrbelMemory {
  return {
    orbelId: asText(answer.orbelId) ?? orbelId,
    activity: oneOf(answer.activity, ['nap', 'dreaming']) ?? null,
    lastNapAt: timeText(answer.lastNapAt),
    lastDreamingAt: timeText(answer.lastDreamingAt),
    lastDreamingSuccessDay: asText(answer.lastDreamingSuccessDay),
    files: readFiles(answer.files) ?? [],
  }
}

export async function fetchCloudOrbelMemoryFile(
  auth: CloudAuth,
  id: string,
  path: string,
): Promise<{ relativePath: string; content: string; truncated: boolean }> {
  const query = new URLSearchParams({ path })
  const answer = await requestOrbels(auth, 'GET', orbelsPath(id, `/memory/file?${query}`))
  return {
    relativePath: asText(answer.relativePath) ?? path,
    content: asText(answer.content) ?? '',
    truncated: answer.truncated === true,
  }
}

interface MemoryRunOptions {
  force?: boolean
  locale?: string
}

/** Whether the memory is being merged now, else why not. */
export interface MemoryRunStart {
  started: boolean
  reason?: string
}

async function startMemoryRun(
  auth: CloudAuth,
  id: string,
  run: 'nap' | 'dreaming',
  { force = false, locale }: MemoryRunOptions,
): Promise<MemoryRunStart> {
  const body = { force, locale: locale === 'en' ? 'en' : 'zh' }
  const answer = await requestOrbels(auth, 'POST', orbelsPath(id, `/${run}`), body)
  return { started: answer.started === true, reason: asText(answer.reason) }
}

async function cancelMemoryRun(
  auth: CloudAuth,
  id: string,
  run: 'nap' | 'dreaming',
): Promise<{ cancelled: boolean }> {
  const answer = await requestOrbels(auth, 'DELETE', orbelsPath(id, `/${run}`))
  return { cancelled: answer.cancelled === true }
}

/** A nap merges the newest notes of an orbel's memory. */
export const postCloudOrbelNap = (auth: CloudAuth, id: string, options: MemoryRunOptions = {}) =>
  startMemoryRun(auth, id, 'nap', options)
export const removeCloudOrbelNap = (auth: CloudAuth, id: string) => cancelMemoryRun(auth, id, 'nap')

/** Dreaming goes through the whole memory; the server also does it by night. */
export const postCloudOrbelDreaming = (
  auth: CloudAuth,
  id: string,
  options: MemoryRunOptions = {},
) => startMemoryRun(auth, id, 'dreaming', options)
export const removeCloudOrbelDreaming = (auth: CloudAuth, id: string) =>
  cancelMemoryRun(auth, id, 'dreaming')
