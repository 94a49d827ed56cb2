import { mkdirSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { open } from 'lmdb'
import { keepPrivate } from './keep-private'

/** Small records by name, in the order of their names, each on the disk as soon as it is put. */
export interface Rows {
  get<Row>(name: string): Row | undefined
  put(name: string, row: unknown): void
  remove(name: string): void
  /** The rows whose names begin with `prefix`, those before `from` left out. */
  startingWith<Row>(prefix: string, from?: string): Iterable<[name: string, row: Row]>
  /** Does all that `change` asks for, or nothing of it when it fails or the disk is full. */
  atomically<Result>(change: () => Result): Result
}

/** The database takes no longer names, nor does it look for them. */
const MAX_NAME_BYTES = 1900
const isTooLong = (name: string) => Buffer.byteLength(name) > MAX_NAME_BYTES

export interface RowsOnDisk extends Rows {
  close(): void
}

class DamagedRowsError extends Error {}

/** Tells a damaged database from one that can't be opened or written at the moment. */
export const isDamaged = (error: unknown): boolean =>
  error instanceof DamagedRowsError || /^MDB_/.test((error as Error).message)

/**
 * What grows belongs here: a change costs the same however much there is. What is put survives the
 * end of the process, though not a power cut, which would cost a hundred times as much.
 */
export function openRows(folder: string): RowsOnDisk {
  const file = join(folder, 'data.mdb')
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const database = open<unknown, string>({ path: folder, encoding: 'json', noSync: true })
  // The database lets every user of the machine read them.
  for (const name of readdirSync(folder)) keepPrivate(join(folder, name))
  // What is missing at its end would be read all the same, and end the process without a word.
  const { lastPageNumber, pageSize } = database.getStats() as Record<string, number>
  if (statSync(file).size < (Number(lastPageNumber) + 1) * Number(pageSize)) {
    throw new DamagedRowsError('The file was cut off')
  }
  return {
    get: <Row>(name: string) => (isTooLong(name) ? undefined : (database.get(name) as Row)),
    put: (name, row) => database.putSync(name, row),
    remove: (name) => void database.removeSync(name),
    startingWith: <Row>(prefix: string, from = prefix) =>
      isTooLong(prefix)
        ? []
        : database
            .getRange({ start: from, end: endOf(prefix) })
            .map(({ key, value }): [string, Row] => [key, value as Row]),
    atomically: (change) => database.transactionSync(change),
    close: () => void database.close(),
  }
}

/** The first name behind all that begin with `prefix`, which ends with a sign such as "/". */
const endOf = (prefix: string) =>
  prefix.slice(0, -1) + String.fromCharCode(prefix.charCodeAt(prefix.length - 1) + 1)
