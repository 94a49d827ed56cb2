import { readLocal, readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { finiteNumber, isRecord } from '@/foundation/values/json-values'
import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import { IS_NATIVE } from '@/platform/platform-name'
import { type DiagnosticEntry, toJsonlLine, utf8ByteLength } from './diagnostic-entries'
import { type LogFile, pickLogSegmentFile, planDiagnosticPrune } from './log-segments'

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
  readonly #root: string
  #settings = DEFAULT_SETTINGS
  #queue = Promise.resolve()
  /** The size of all files together, once they were counted. */
  #totalBytes: number | undefined

  constructor(environment = 'prod') {
    this.#root = environment === 'prod' ? 'logs' : `logs-${environment}`
  }

  /** To be awaited before the first `append`. */
  async initialise(): Promise<void> {
    const stored = readLocalJson(SETTINGS_KEY)
    const { maxTotalBytes, maxSegmentBytes } = isRecord(stored) ? stored : {}
    this.#settings = {
      maxTotalBytes: finiteNumber(maxTotalBytes) ?? DEFAULT_SETTINGS.maxTotalBytes,
      maxSegmentBytes: finiteNumber(maxSegmentBytes) ?? DEFAULT_SETTINGS.maxSegmentBytes,
    }
  }

  getSettings(): DiagnosticLogSettings {
    return { ...this.#settings }
  }

  updateSettings(change: Partial<DiagnosticLogSettings>): DiagnosticLogSettings {
    this.#settings = { ...this.#settings, ...change }
    writeLocal(SETTINGS_KEY, JSON.stringify(this.#settings))
    return this.getSettings()
  }

  /** Resolves when this entry and all earlier ones are written or given up. */
  append(scope: string, prefix: string, entry: DiagnosticEntry): Promise<void> {
    const line = toJsonlLine(entry)
    const day = entry.timestamp.slice(0, 10)
    this.#queue = this.#queue.then(() => this.#write(scope, prefix, day, line))
    return this.#queue
  }

  async #write(scope: string, prefix: string, day: string, line: string): Promise<void> {
    const { maxSegmentBytes, maxTotalBytes } = this.#settings
    const bytes = new TextEncoder().encode(line)
    if (bytes.length > maxSegmentBytes) return
    const path = scope.replace(/^\/+|\/+$/g, '')
    const folder = path ? `${this.#root}/${path}` : this.#root
    try {
      const { files } = getHost()
      const present = await files.list(folder).catch(() => [])
      const segment = { prefix, day, lineBytes: bytes.length, maxSegmentBytes }
      await files.append(`${folder}/${pickLogSegmentFile(present, segment)}`, bytes)
      await this.#prune(bytes.length)
    } catch (error) {
      if (IS_NATIVE) console.warn('[diagnostic-log] append failed', error)
      else {
        const maxBytes = Math.min(maxTotalBytes, LOCAL_STORE_MAX_BYTES)
        appendToLocalStoreLog(`orbel_diag_${path}_${prefix}`, line, maxBytes)
      }
    }
  }

  /** Deletes the oldest files when there are too many. They are only listed when that may be so. */
  async #prune(addedBytes: number): Promise<void> {
    const { maxTotalBytes } = this.#settings
    if (this.#totalBytes !== undefined) this.#totalBytes += addedBytes
    if (this.#totalBytes !== undefined && this.#totalBytes <= maxTotalBytes) return
    const { files } = getHost()
    const present = await listLogFiles(files, this.#root)
    const old = planDiagnosticPrune(present, maxTotalBytes)
    await Promise.all(old.map(({ path }) => files.removeFile(path).catch(() => undefined)))
    this.#totalBytes = totalSize(present) - totalSize(old)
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
