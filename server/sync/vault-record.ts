import { createHash } from 'node:crypto'
import type { Rows } from '../core/state/rows'

/** The newest state of one path. A deleted one keeps the version that was deleted. */
export interface VaultRow {
  path: string
  versionId: string
  hash: string
  size: number
  deleted: boolean
  syncSeq: number
}

/** A file that is announced, but not part of the vault yet. */
interface OpenUpload {
  path: string
  /** The state of the path at that time; 0 when it had none. */
  rowSeq: number
  expiresAt: number
  /** The note of whose text this becomes a conflict copy. */
  conflictWith?: string
}

export interface StoredContent {
  hash: string
  size: number
}

/** A version that no path may have any more once its time is over. */
interface PassingVersion {
  path: string
  versionId: string
  until: number
}

/** As long as a device may still be sending or fetching it. */
const PASSING_MS = 60 * 60 * 1000
/** Whoever waits for an answer must not wait for the clearing up of a long day. */
const DROPPED_AT_ONCE = 50

interface VaultTotals {
  /** Counts the changes; every row holds the number of its last one. */
  seq: number
  fileCount: number
  usedBytes: number
}

/**
 * The notes of one account, as the server keeps them. Each question is answered from a few rows,
 * however many notes there are.
 */
export class VaultRecord {
  /** By version, as are the contents; those stay after newer versions have come. */
  readonly uploads: Shelf<OpenUpload>
  readonly contents: Shelf<StoredContent>
  /** By note and content: the path of the conflict copy that holds it. */
  readonly conflictCopies: Shelf<string>
  /** In the order of their ends. */
  private readonly passing: Shelf<PassingVersion>
  /** By the number of their last change, which is how devices ask for them. */
  private readonly feed: Shelf<VaultRow>
  private readonly numbers: Shelf<number>
  /** By run of the server: the number of the last change that it had. */
  private readonly runs: Shelf<number>
  private readonly totalsName: string

  constructor(
    private readonly rows: Rows,
    folder: string,
    /** Names the run of the server. */
    public run: string,
    private readonly now: () => number = Date.now,
  ) {
    const shelf = <Row>(name: string) => new Shelf<Row>(rows, `${folder}/${name}/`)
    this.uploads = shelf('uploads')
    this.contents = shelf('contents')
    this.conflictCopies = shelf('conflict-copies')
    this.passing = shelf('passing')
    this.feed = shelf('feed')
    this.numbers = shelf('numbers')
    this.runs = shelf('runs')
    this.totalsName = `${folder}/totals`
  }

  get totals(): VaultTotals {
    return this.rows.get(this.totalsName) ?? { seq: 0, fileCount: 0, usedBytes: 0 }
  }

  rowAt(path: string): VaultRow | undefined {
    const number = this.numbers.get(path)
    return number === undefined ? undefined : this.feed.get(inOrder(number))
  }

  /** All rows that changed after the given number, the oldest change first. */
  rowsAfter(seq: number): Iterable<VaultRow> {
    return this.feed.from(inOrder(seq + 1))
  }

  liveRows(): VaultRow[] {
    return [...this.rowsAfter(0)].filter((row) => !row.deleted)
  }

  /** Whether the path is that of a folder. */
  hasRowsBelow(path: string): boolean {
    const folder = `${path}/`
    const numbers = [...this.numbers.startingWith(folder), ...this.numbers.withLongKeys()]
    return numbers.some((number) => {
      const row = this.feed.get(inOrder(number))
      return row !== undefined && !row.deleted && row.path.startsWith(folder)
    })
  }

  /** To be called before a device hears of any number in this run. */
  recordRun(): void {
    if (this.runs.get(this.run) === undefined) this.runs.put(this.run, this.totals.seq)
  }

  /** Lower than what the run has told devices, when this state is from before its end. */
  lastChangeOf(run: string): number {
    return this.runs.get(run) ?? 0
  }

  /** Returns the number of the change. */
  changeRow(row: Omit<VaultRow, 'syncSeq'>): number {
    const syncSeq = this.totals.seq + 1
    this.placeRow({ ...row, syncSeq })
    return syncSeq
  }

  /** The row replaces that of its path; its number must be the highest. */
  placeRow(row: VaultRow): void {
    const old = this.rowAt(row.path)
    const { fileCount, usedBytes } = this.totals
    if (old) {
      this.feed.remove(inOrder(old.syncSeq))
      this.letPass(old)
    }
    this.feed.put(inOrder(row.syncSeq), row)
    this.numbers.put(row.path, row.syncSeq)
    this.runs.put(this.run, row.syncSeq)
    this.rows.put(this.totalsName, {
      seq: row.syncSeq,
      fileCount: fileCount + countOf(row) - countOf(old),
      usedBytes: usedBytes + bytesOf(row) - bytesOf(old),
    } satisfies VaultTotals)
  }

  /** An announced version, or one that was replaced or deleted, is kept for a while at most. */
  letPass({ path, versionId }: Omit<PassingVersion, 'until'>): void {
    const version = { path, versionId, until: this.now() + PASSING_MS }
    this.passing.put(keyOfPassing(version), version)
  }

  /** Forgets some versions that no path has any more; gives them, so that their contents can go. */
  dropPassed(): string[] {
    const passed: PassingVersion[] = []
    for (const version of this.passing.from('')) {
      if (version.until > this.now() || passed.length >= DROPPED_AT_ONCE) break
      passed.push(version)
    }
    for (const version of passed) this.passing.remove(keyOfPassing(version))
    const dropped = passed.filter(({ path, versionId }) => {
      const row = this.rowAt(path)
      return row?.versionId !== versionId || row.deleted
    })
    for (const { versionId } of dropped) {
      this.uploads.remove(versionId)
      this.contents.remove(versionId)
    }
    return dropped.map(({ versionId }) => versionId)
  }

  /** Does all that `change` asks for, or nothing of it. */
  atomically<Result>(change: () => Result): Result {
    return this.rows.atomically(change)
  }
}

const countOf = (row: VaultRow | undefined) => (row && !row.deleted ? 1 : 0)
const bytesOf = (row: VaultRow | undefined) => (row && !row.deleted ? row.size : 0)
const keyOfPassing = ({ until, versionId }: PassingVersion) => `${inOrder(until)}/${versionId}`
const inOrder = (number: number) => String(number).padStart(12, '0')

const LONG_KEY = '#'

/** Rows of one kind. */
class Shelf<Row> {
  constructor(
    private readonly rows: Rows,
    private readonly prefix: string,
  ) {}

  get(key: string): Row | undefined {
    return this.rows.get(this.nameOf(key))
  }

  put(key: string, row: Row): void {
    this.rows.put(this.nameOf(key), row)
  }

  remove(key: string): void {
    this.rows.remove(this.nameOf(key))
  }

  *from(key: string): Iterable<Row> {
    for (const [, row] of this.rows.startingWith<Row>(this.prefix, this.nameOf(key))) yield row
  }

  *startingWith(start: string): Iterable<Row> {
    for (const [, row] of this.rows.startingWith<Row>(this.prefix + start)) yield row
  }

  /** Those that can't be found by how their keys begin, and perhaps a few others. */
  withLongKeys(): Iterable<Row> {
    return this.startingWith(LONG_KEY)
  }

  /** Paths can be longer than the names of rows. */
  private nameOf(key: string): string {
    const isLong = key.length > 250
    return this.prefix + (isLong ? LONG_KEY + createHash('sha256').update(key).digest('hex') : key)
  }
}
