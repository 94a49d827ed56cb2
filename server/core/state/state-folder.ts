import { randomUUID } from 'node:crypto'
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
import { keepPrivate } from './keep-private'
import { PendingWrites, type Writer } from './pending-writes'
import { isDamaged, openRows, type RowsOnDisk } from './rows'

const ROWS_FOLDER = 'rows'

export class BrokenStateError extends Error {}

/** A value that lives in memory; `save` has it written. */
export interface StateRecord<T> {
  readonly value: T
  save(): void
  /** Fails when it can't be written, so that the change can be taken back. */
  saveNow(): void
}

/**
 * The server's memory in one folder. Settings and the like are named JSON records, read once at the
 * start and written whole; what grows, such as notes and messages, is in `rows`; the rest is files.
 */
export class StateFolder {
  /** Names this run of the server: its next one may be given an older state. */
  readonly run = randomUUID()
  readonly rows: RowsOnDisk
  readonly writes = new PendingWrites()
  private readonly records = new Map<string, StateRecord<unknown> & Writer>()
  private readonly clocks: NodeJS.Timeout[] = []
  private isClosed = false
  private readonly root: string
  private readonly giveBack: () => void

  constructor(folder: string) {
    this.root = resolve(folder)
    mkdirSync(this.root, { recursive: true, mode: 0o700 })
    const rowsPath = join(this.root, ROWS_FOLDER)
    try {
      this.rows = openRows(rowsPath)
      this.giveBack = claimFolder(this.root, this.rows)
    } catch (error) {
      throw isDamaged(error) ? brokenState(rowsPath) : error
    }
    for (const entry of readdirSync(this.root, { recursive: true, withFileTypes: true })) {
      const path = join(entry.parentPath, entry.name)
      const isRecord = entry.isFile() && entry.name.endsWith('.json')
      // Whoever puts back a copy may have left it open. A closed folder closes all other files.
      if (isRecord || entry.isDirectory()) keepPrivate(path)
      if (isRecord) this.load(path)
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

  /** Removes a record, a file, or a folder with all that it holds, rows included. */
  remove(name: string): void {
    for (const record of [name, ...this.names(`${name}/`)]) this.removeRecord(record)
    rmSync(this.pathOf(name), { recursive: true, force: true })
    this.rows.atomically(() => {
      for (const [row] of [...this.rows.startingWith(`${name}/`)]) this.rows.remove(row)
    })
  }

  /** Removes a record alone, and not what lies in a folder of the same name. */
  removeRecord(name: string): void {
    const record = this.records.get(name)
    if (record) this.writes.drop(record)
    this.records.delete(name)
    rmSync(this.pathOf(`${name}.json`), { force: true })
  }

  /**
   * Repeats a task until the folder is closed: then there is nothing left to work on. One that fails
   * has its next turn all the same.
   */
  repeat(periodMs: number, task: () => unknown): void {
    const run = async () => {
      try {
        await task()
      } catch (error) {
        if (!this.isClosed) console.error('Something that the server does by itself failed:', error)
      }
    }
    this.clocks.push(setInterval(() => void run(), periodMs).unref())
  }

  close(): void {
    for (const clock of this.clocks) clearInterval(clock)
    this.writes.close()
    this.isClosed = true
    this.giveBack()
    this.rows.close()
  }

  /** Writes everything that changed. */
  flush(): void {
    this.writes.flush()
  }

  private load(path: string): void {
    const name = relative(this.root, path)
      .split(sep)
      .join('/')
      .replace(/\.json$/, '')
    try {
      this.keep(name, JSON.parse(readFileSync(path, 'utf8')))
    } catch {
      throw brokenState(path)
    }
  }

  private keep<T>(name: string, value: T): StateRecord<T> {
    const record = {
      name,
      value,
      write: () => this.replace(this.pathOf(`${name}.json`), JSON.stringify(value)),
      save: () => {
        if (this.records.get(name) === record) this.writes.add(record)
      },
      saveNow: () => {
        record.save()
        this.writes.writeNow(record)
      },
    }
    this.records.set(name, record)
    return record
  }

  /** A crash half way leaves the old file or the new one, never a part of it. */
  private replace(path: string, content: string | Uint8Array): void {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    try {
      writeFileSync(`${path}.new`, content, { mode: 0o600 })
      renameSync(`${path}.new`, path)
    } catch (error) {
      // On a full disk, half a file would keep the next one from fitting.
      rmSync(`${path}.new`, { force: true })
      throw error
    }
  }

  private pathOf(name: string): string {
    const path = resolve(this.root, name)
    if (!path.startsWith(this.root + sep))
      throw new Error(`"${name}" lies outside the state folder`)
    return path
  }
}

const brokenState = (path: string) =>
  new BrokenStateError(
    `The state in ${path} can't be read. Move it away (its part starts anew) and start again.`,
  )
