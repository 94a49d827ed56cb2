import { readLocal, readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { finiteNumber, isRecord } from '@/foundation/values/json-values'
import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import { IS_NATIVE } from '@/platform/platform-name'
import { type DiagnosticEntry, toJsonlLine, utf8ByteLength } from './entries'

const SETTINGS_KEY = 'orbel_diagnostic_log_settings'
const LOCAL_STORE_MAX_BYTES = 256 * 1024

interface DiagnosticLogSettings {
  maxTotalBytes: number
  maxSegmentBytes: number
}

const DEFAULT_SETTINGS: DiagnosticLogSettings = {
  maxTotalBytes: 200 * 1024 * 1024,
  maxSegmentBytes: 5 * 1024 * 1024,
}

/** Records what happened in local chats, as lines of JSON in files. Nothing here fails its caller. */
export class DiagnosticLog {
  private readonly root: string
  private settings = DEFAULT_SETTINGS
  private queue = Promise.resolve()
  /** The size of all files together, once they were counted. */
  private totalBytes: number | undefined

  constructor(environment = 'prod') {
    this.root = environment === 'prod' ? 'logs' : `logs-${environment}`
  }

  /** To be awaited before the first `append`. */
  async initialise(): Promise<void> {
    const stored = readLocalJson(SETTINGS_KEY)
    const { maxTotalBytes, maxSegmentBytes } = isRecord(stored) ? stored : {}
    this.settings = {
      maxTotalBytes: finiteNumber(maxTotalBytes) ?? DEFAULT_SETTINGS.maxTotalBytes,
      maxSegmentBytes: finiteNumber(maxSegmentBytes) ?? DEFAULT_SETTINGS.maxSegmentBytes,
    }
  }

  getSettings(): DiagnosticLogSettings {
    return { ...this.settings }
  }

  updateSettings(change: Partial<DiagnosticLogSettings>): DiagnosticLogSettings {
    this.settings = { ...this.settings, ...change }
    writeLocal(SETTINGS_KEY, JSON.stringify(this.settings))
    return this.getSettings()
  }

  /** Resolves when this entry and all earlier ones are written or given up. */
  append(scope: string, prefix: string, entry: DiagnosticEntry): Promise<void> {
    const line = toJsonlLine(entry)
    const day = entry.timestamp.slice(0, 10)
    this.queue = this.queue.then(() => this.write(scope, prefix, day, line))
    return this.queue
  }

  private async write(scope: string, prefix: string, day: string, line: string): Promise<void> {
    const { maxSegmentBytes, maxTotalBytes } = this.settings
    const bytes = new TextEncoder().encode(line)
    if (bytes.length > maxSegmentBytes) return
    const path = scope.replace(/^\/+|\/+$/g, '')
    const folder = path ? `${this.root}/${path}` : this.root
    try {
      const { files } = getHost()
      const present = await files.list(folder).catch(() => [])
      const segment = { prefix, day, lineBytes: bytes.length, maxSegmentBytes }
      await files.append(`${folder}/${pickLogSegmentFile(present, segment)}`, bytes)
      await this.prune(bytes.length)
    } catch (error) {
      if (IS_NATIVE) console.warn('[diagnostic-log] append failed', error)
      else {
        const maxBytes = Math.min(maxTotalBytes, LOCAL_STORE_MAX_BYTES)
        appendToLocalStoreLog(`orbel_diag_${path}_${prefix}`, line, maxBytes)
      }
    }
  }

  /** Deletes the oldest files when there are too many. They are only listed when that may be so. */
  private async prune(addedBytes: number): Promise<void> {
    const { maxTotalBytes } = this.settings
    if (this.totalBytes !== undefined) this.totalBytes += addedBytes
    if (this.totalBytes !== undefined && this.totalBytes <= maxTotalBytes) return
    const { files } = getHost()
    const present = await listLogFiles(files, this.root)
    const old = planDiagnosticPrune(present, maxTotalBytes)
    await Promise.all(old.map(({ path }) => files.removeFile(path).catch(() => undefined)))
    this.totalBytes = totalSize(present) - totalSize(old)
  }
}

const totalSize = (files: readonly LogFile[]) => files.reduce((sum, file) => sum + file.size, 0)

async function listLogFiles(files: DataFiles, folder: string): Promise<LogFile[]> {
  const entries = await files.list(folder).catch(() => [])
  const found = entries.map(async ({ name, isDirectory, size, mtimeMs }) => {
    const path = `${folder}/${name}`
    if (isDirectory) return listLogFiles(files, path)
    return name.endsWith('.jsonl') ? [{ path, size, mtimeMs }] : []
  })
  return (await Promise.all(found)).flat()
}

/** Adds a line to a log in local storage, which forgets its oldest lines to keep within the limit. */
function appendToLocalStoreLog(key: string, line: string, maxBytes: number): void {
  const lines = `${readLocal(key) ?? ''}${line}`.split('\n').filter(Boolean)
  const kept: string[] = []
  let bytes = 0
  for (const newest of lines.reverse()) {
    bytes += utf8ByteLength(newest) + 1
    if (bytes > maxBytes && kept.length > 0) break
    kept.unshift(`${newest}\n`)
  }
  if (!writeLocal(key, kept.join(''))) removeLocal(key)
}

/** The log of a chat is cut into files: one or more for each day that it was written. */
interface LogFile {
  path: string
  size: number
  mtimeMs: number
}

const EXTENSION = '.jsonl'

function diagnosticSegmentName(prefix: string, day: string, number: number): string {
  return `${prefix}-${day}${number > 0 ? `-${number}` : ''}${EXTENSION}`
}

/** The number of a segment within its day, from 0; nothing for another file. */
function segmentNumber(name: string, prefix: string, day: string): number | undefined {
  if (name === diagnosticSegmentName(prefix, day, 0)) return 0
  const number = /-(\d+)\.jsonl$/.exec(name)?.[1]
  return number && name === diagnosticSegmentName(prefix, day, Number(number))
    ? Number(number)
    : undefined
}

/** The name of the file that takes a line of this size, perhaps a new one. */
function pickLogSegmentFile(
  files: readonly { name: string; size: number }[],
  segment: { prefix: string; day: string; lineBytes: number; maxSegmentBytes: number },
): string {
  const { prefix, day, lineBytes, maxSegmentBytes } = segment
  const ofDay = files.flatMap(({ name, size }) => {
    const number = segmentNumber(name, prefix, day)
    return number === undefined ? [] : { name, size, number }
  })
  const withRoom = ofDay
    .sort((a, b) => b.number - a.number)
    .find(({ size }) => size === 0 || size + lineBytes <= maxSegmentBytes)
  const nextNumber = 1 + Math.max(-1, ...ofDay.map(({ number }) => number))
  return withRoom?.name ?? diagnosticSegmentName(prefix, day, nextNumber)
}

/** The oldest files, so many that the rest keeps within the limit. */
function planDiagnosticPrune(files: readonly LogFile[], maxTotalBytes: number): LogFile[] {
  let total = files.reduce((sum, file) => sum + file.size, 0)
  return [...files]
    .sort((a, b) => a.mtimeMs - b.mtimeMs || (a.path < b.path ? -1 : 1))
    .filter((file) => {
      const isTooMuch = total > maxTotalBytes
      if (isTooMuch) total -= file.size
      return isTooMuch
    })
}
