import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { claimFolder } from './claim-folder'

const WRITE_DELAY_MS = 100

export class BrokenStateError extends Error {}

/** A value that lives in memory; `save` has it written soon. */
export interface StateRecord<T> {
  readonly value: T
  save(): void
}

/**
 * The server's memory: named JSON records and binary files in one folder. Records are read once,
 * at the start, and written whole a moment after a change, so that many changes cost one write.
 */
export class StateFolder {
  private readonly records = new Map<string, StateRecord<unknown>>()
  private readonly changed = new Set<string>()
  private timer: NodeJS.Timeout | undefined
  private isClosed = false
  private readonly root: string
  private readonly giveBack: () => void

  constructor(folder: string) {
    this.root = resolve(folder)
    mkdirSync(this.root, { recursive: true, mode: 0o700 })
    this.giveBack = claimFolder(this.root)
    for (const entry of readdirSync(this.root, { recursive: true, withFileTypes: true })) {
      if (entry.isFile() && entry.name.endsWith('.json'))
        this.load(join(entry.parentPath, entry.name))
    }
  }

  /** The record of this name, such as `accounts` or `{accountId}/secrets`; `initial` makes a new one. */
  record<T extends object>(name: string, initial: () => T): StateRecord<T> {
    return this.find<T>(name) ?? this.keep(name, initial())
  }

  find<T extends object>(name: string): StateRecord<T> | undefined {
    return this.records.get(name) as StateRecord<T> | undefined
  }

  /** The names of all records that begin with `prefix`. */
  names(prefix: string): string[] {
    return [...this.records.keys()].filter((name) => name.startsWith(prefix))
  }

  writeFile(name: string, bytes: Uint8Array): void {
    this.replace(this.pathOf(name), bytes)
  }

  readFile(name: string): Uint8Array<ArrayBuffer> | undefined {
    const path = this.pathOf(name)
    return existsSync(path) ? new Uint8Array(readFileSync(path)) : undefined
  }

  /** Removes a record, a file, or a folder with all that it holds. */
  remove(name: string): void {
    for (const known of [name, ...this.names(`${name}/`)]) {
      this.records.delete(known)
      this.changed.delete(known)
    }
    rmSync(this.pathOf(name), { recursive: true, force: true })
    rmSync(this.pathOf(`${name}.json`), { force: true })
  }

  /** Writes what changed; later changes are lost, such as those of a reply that still runs. */
  close(): void {
    this.flush()
    this.isClosed = true
    this.giveBack()
  }

  /** Writes everything that changed. */
  flush(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    for (const name of this.changed) {
      const text = JSON.stringify(this.records.get(name)?.value)
      this.replace(this.pathOf(`${name}.json`), text)
      this.changed.delete(name)
    }
  }

  private load(path: string): void {
    const name = relative(this.root, path)
      .split(sep)
      .join('/')
      .replace(/\.json$/, '')
    try {
      this.keep(name, JSON.parse(readFileSync(path, 'utf8')))
    } catch {
      throw new BrokenStateError(
        `The state file ${path} can't be read. Move it away (its part starts anew) and start again.`,
      )
    }
  }

  private keep<T>(name: string, value: T): StateRecord<T> {
    const record = { value, save: () => this.saveSoon(name) }
    this.records.set(name, record)
    return record
  }

  private saveSoon(name: string): void {
    if (this.isClosed || !this.records.has(name)) return
    this.changed.add(name)
    this.timer ??= setTimeout(() => this.flushOrReport(), WRITE_DELAY_MS)
  }

  private flushOrReport(): void {
    try {
      this.flush()
    } catch (error) {
      console.error(`The state could not be written to ${this.root}: ${(error as Error).message}`)
    }
  }

  /** A crash half way leaves the old file or the new one, never a part of it. */
  private replace(path: string, content: string | Uint8Array): void {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(`${path}.new`, content, { mode: 0o600 })
    renameSync(`${path}.new`, path)
  }

  private pathOf(name: string): string {
    const path = resolve(this.root, name)
    if (!path.startsWith(this.root + sep))
      throw new Error(`"${name}" lies outside the state folder`)
    return path
  }
}
