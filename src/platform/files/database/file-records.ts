import type { DBSchema, IDBPTransaction } from 'idb'
import { folderOf, isInside, nameOf } from '../data-path'
import { MissingPathError } from '../files'

/** What a listing needs. It stands apart from the contents, so that reading it stays cheap. */
export interface FileRecord {
  /** The path of the folder. */
  parent: string
  name: string
  isDirectory: boolean
  size: number
  mtimeMs: number
  /** The pieces of the content stand under this id, so a move leaves them where they are. */
  contentId: string
}

/** The entries of one folder lie side by side, sorted by name. */
type EntryKey = [parent: string, name: string]

export interface FileRecords extends DBSchema {
  entries: { key: EntryKey; value: FileRecord }
  contents: { key: [contentId: string, piece: number]; value: ArrayBuffer }
}

/** One transaction; between its first and last step it may wait for nothing but the database. */
export type Change = IDBPTransaction<FileRecords, ('entries' | 'contents')[], 'readwrite'>

const PIECE_BYTES = 1024 * 1024
/** An append fills up a last piece shorter than this, so that a log is not thousands of pieces. */
const SHORT_PIECE_BYTES = 64 * 1024

export function keyOf(path: string): EntryKey {
  return [folderOf(path), nameOf(path)]
}

export function entriesIn(folder: string): IDBKeyRange {
  return IDBKeyRange.bound([folder], [folder, []])
}

/** What lies in the folders below a folder; "0" is the character after "/". */
function entriesDeeperIn(folder: string): IDBKeyRange {
  return IDBKeyRange.bound([`${folder}/`], [`${folder}0`], false, true)
}

/**
 * What is at some of the paths, by path. Neighbours in a folder are read together, with what may
 * lie between them: each single request costs as much as many entries.
 */
export async function entriesAt(
  reading: IDBPTransaction<FileRecords, ('entries' | 'contents')[], 'readonly'>,
  paths: string[],
): Promise<Map<string, FileRecord>> {
  const ranges = new Map<string, IDBKeyRange>()
  for (const path of paths.toSorted()) {
    const [folder, name] = keyOf(path)
    const first = ranges.get(folder)?.lower ?? [folder, name]
    ranges.set(folder, IDBKeyRange.bound(first, [folder, name]))
  }
  const found = await Promise.all(
    [...ranges.values()].map((range) => reading.objectStore('entries').getAll(range)),
  )
  const pathOf = ({ parent, name }: FileRecord) => (parent ? `${parent}/${name}` : name)
  return new Map(found.flat().map((entry) => [pathOf(entry), entry]))
}

export async function allEntriesInside(change: Change, folder: string): Promise<FileRecord[]> {
  const entries = change.objectStore('entries')
  const found = await Promise.all(
    [entriesIn(folder), entriesDeeperIn(folder)].map((range) => entries.getAll(range)),
  )
  return found.flat()
}

export async function existingEntry(change: Change, path: string): Promise<FileRecord> {
  const entry = await change.objectStore('entries').get(keyOf(path))
  if (!entry) throw new MissingPathError(path)
  return entry
}

/**
 * What parts of a shared transaction have put. They run side by side: one may have looked for an
 * entry just before another put it.
 */
const placedIn = new WeakMap<Change, Map<string, FileRecord>>()

function place(change: Change, path: string, entry: FileRecord): Promise<unknown> {
  const placed = placedIn.get(change) ?? new Map<string, FileRecord>()
  placedIn.set(change, placed.set(path, entry))
  return change.objectStore('entries').put(entry)
}

/** What there is at some place, and on the whole way up from there. */
export interface Place {
  path: string
  entry: FileRecord | undefined
  missingFolders: string[]
}

/**
 * Finds out all of it in the time of one answer. A file on the way up is in the way. Folders are
 * looked for even above one that exists: an earlier build has left some without those above them.
 */
export async function lookAround(change: Change, path: string): Promise<Place> {
  const above: string[] = []
  for (let folder = folderOf(path); folder; folder = folderOf(folder)) above.push(folder)
  const found = await Promise.all(
    [path, ...above].map((place) => change.objectStore('entries').get(keyOf(place))),
  )
  const placed = placedIn.get(change)
  const [entry, ...folders] = [path, ...above].map((place, n) => placed?.get(place) ?? found[n])
  const inTheWay = above.find((_, n) => folders[n]?.isDirectory === false)
  if (inTheWay) throw new Error(`A file is in the way of this folder: ${inTheWay}`)
  return { path, entry, missingFolders: above.filter((_, n) => !folders[n]) }
}

export async function ensureFolder(change: Change, path: string): Promise<void> {
  const { missingFolders } = await lookAround(change, `${path}/from inside`)
  await putFolders(change, missingFolders)
}

async function putFolders(change: Change, paths: string[]): Promise<void> {
  const folder = { isDirectory: true, size: 0, mtimeMs: Date.now(), contentId: '' }
  await Promise.all(
    paths.map((path) =>
      place(change, path, { parent: folderOf(path), name: nameOf(path), ...folder }),
    ),
  )
}

type NewFile = Pick<FileRecord, 'size' | 'mtimeMs' | 'contentId'>

/** Puts a file under its path, in place of the file that was there. */
export async function putFile(change: Change, path: string, file: NewFile): Promise<void> {
  await putFileAt(change, await lookAround(change, path), file)
}

export async function putFileAt(
  change: Change,
  { path, entry: replaced, missingFolders }: Place,
  file: NewFile,
): Promise<FileRecord> {
  if (replaced?.isDirectory) throw new Error(`A folder is in the way of this file: ${path}`)
  const record = fileRecordAt(path, file, replaced)
  await Promise.all([
    putFolders(change, missingFolders),
    place(change, path, record),
    replaced && replaced.contentId !== file.contentId && removeContent(change, replaced),
  ])
  return record
}

function fileRecordAt(
  path: string,
  { size, mtimeMs, contentId }: NewFile,
  replaced: FileRecord | undefined,
): FileRecord {
  return {
    parent: folderOf(path),
    name: nameOf(path),
    isDirectory: false,
    size,
    mtimeMs: Math.max(mtimeMs, replaced ? replaced.mtimeMs + 1 : 0),
    contentId,
  }
}

export async function removeEntries(change: Change, removed: FileRecord[]): Promise<void> {
  await Promise.all(
    removed.flatMap((entry) => [
      change.objectStore('entries').delete([entry.parent, entry.name]),
      removeContent(change, entry),
    ]),
  )
}

async function removeContent(change: Change, entry: FileRecord): Promise<void> {
  if (!entry.isDirectory) await change.objectStore('contents').delete(piecesOf(entry.contentId))
}

/** Everything below a folder as it will stand below the target, a place that must be free. */
export async function relocatedEntries(
  change: Change,
  folder: string,
  target: string,
): Promise<FileRecord[]> {
  if (isInside(target, folder)) throw new Error(`A folder cannot go into itself: ${folder}`)
  if (await change.objectStore('entries').get(keyOf(target))) {
    throw new Error(`Something is in the way of this folder: ${target}`)
  }
  await ensureFolder(change, target)
  return (await allEntriesInside(change, folder)).map((entry) => ({
    ...entry,
    parent: target + entry.parent.slice(folder.length),
  }))
}

export async function readPieces(change: Change, contentId: string): Promise<ArrayBuffer[]> {
  return change.objectStore('contents').getAll(piecesOf(contentId))
}

export async function putPieces(
  change: Change,
  contentId: string,
  pieces: ArrayBuffer[],
  first = 0,
): Promise<void> {
  const contents = change.objectStore('contents')
  await Promise.all(pieces.map((piece, index) => contents.put(piece, [contentId, first + index])))
}

export async function appendPieces(
  change: Change,
  contentId: string,
  added: Uint8Array<ArrayBuffer>,
): Promise<void> {
  const last = await change.objectStore('contents').openCursor(piecesOf(contentId), 'prev')
  if (!last) return putPieces(change, contentId, cutIntoPieces(added))
  const [, lastPiece] = last.key
  if (last.value.byteLength >= SHORT_PIECE_BYTES) {
    return putPieces(change, contentId, cutIntoPieces(added), lastPiece + 1)
  }
  const joined = joinPieces([last.value, added.buffer])
  return putPieces(change, contentId, cutIntoPieces(joined), lastPiece)
}

export function cutIntoPieces(bytes: Uint8Array<ArrayBuffer>): ArrayBuffer[] {
  const pieces: ArrayBuffer[] = []
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    pieces.push(bytes.slice(start, start + PIECE_BYTES).buffer)
  }
  return pieces
}

export function joinPieces(pieces: ArrayBuffer[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.byteLength, 0))
  let start = 0
  for (const piece of pieces) {
    joined.set(new Uint8Array(piece), start)
    start += piece.byteLength
  }
  return joined
}

/** Another tab has another one. */
const page = crypto.getRandomValues(new Uint32Array(4)).join('-')
let contentCount = 0

export function newContentId(): string {
  contentCount += 1
  return `${page}-${contentCount}`
}

export function piecesOf(contentId: string): IDBKeyRange {
  return IDBKeyRange.bound([contentId], [contentId, []])
}
