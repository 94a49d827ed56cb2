import type { DBSchema, IDBPTransaction } from 'idb'
import { folderOf, isInside } from './data-path'
import { MissingPathError } from './files'

/** What a listing needs. It stands apart from the contents, so that reading it stays cheap. */
export interface FileRecord {
  path: string
  parent: string
  isDirectory: boolean
  size: number
  mtimeMs: number
  /** The pieces of the content stand under this id, so a move leaves them where they are. */
  contentId: string
}

export interface FileRecords extends DBSchema {
  entries: { key: string; value: FileRecord; indexes: { parent: string } }
  contents: { key: [contentId: string, piece: number]; value: ArrayBuffer }
}

/** One transaction; between its first and last step it may wait for nothing but the database. */
export type Change = IDBPTransaction<FileRecords, ('entries' | 'contents')[], 'readwrite'>

const PIECE_BYTES = 1024 * 1024
/** An append fills up a last piece shorter than this, so that a log is not thousands of pieces. */
const SHORT_PIECE_BYTES = 64 * 1024

export async function existingEntry(change: Change, path: string): Promise<FileRecord> {
  const entry = await change.objectStore('entries').get(path)
  if (!entry) throw new MissingPathError(path)
  return entry
}

export async function ensureFolder(change: Change, path: string): Promise<void> {
  const entries = change.objectStore('entries')
  for (let folder = path; folder; folder = folderOf(folder)) {
    const entry = await entries.get(folder)
    if (entry?.isDirectory) return
    if (entry) throw new Error(`A file is in the way of this folder: ${folder}`)
    await entries.put({
      path: folder,
      parent: folderOf(folder),
      isDirectory: true,
      size: 0,
      mtimeMs: Date.now(),
      contentId: '',
    })
  }
}

/** Puts a file under its path, in place of the file that was there. */
export async function putFile(
  change: Change,
  file: Omit<FileRecord, 'parent' | 'isDirectory'>,
): Promise<void> {
  const replaced = await change.objectStore('entries').get(file.path)
  if (replaced?.isDirectory) throw new Error(`A folder is in the way of this file: ${file.path}`)
  if (!replaced) await ensureFolder(change, folderOf(file.path))
  else if (replaced.contentId !== file.contentId) await removeContent(change, replaced)
  await change.objectStore('entries').put({
    ...file,
    parent: folderOf(file.path),
    isDirectory: false,
    mtimeMs: Math.max(file.mtimeMs, replaced ? replaced.mtimeMs + 1 : 0),
  })
}

export async function removeEntries(change: Change, removed: FileRecord[]): Promise<void> {
  await Promise.all(
    removed.flatMap((entry) => [
      change.objectStore('entries').delete(entry.path),
      removeContent(change, entry),
    ]),
  )
}

async function removeContent(change: Change, entry: FileRecord): Promise<void> {
  if (!entry.isDirectory) await change.objectStore('contents').delete(piecesOf(entry.contentId))
}

/** The paths below a folder; "0" is the character after "/". */
export function pathsInside(folder: string): IDBKeyRange {
  return IDBKeyRange.bound(`${folder}/`, `${folder}0`, false, true)
}

/** The records of a folder and all below it, as they will be at the target, which must be free. */
export async function relocatedTree(
  change: Change,
  folder: FileRecord,
  target: string,
): Promise<FileRecord[]> {
  if (isInside(target, folder.path)) {
    throw new Error(`A folder cannot go into itself: ${folder.path}`)
  }
  if (await change.objectStore('entries').get(target)) {
    throw new Error(`Something is in the way of this folder: ${target}`)
  }
  await ensureFolder(change, folderOf(target))
  const inside = await change.objectStore('entries').getAll(pathsInside(folder.path))
  return [folder, ...inside].map((entry) => {
    const path = target + entry.path.slice(folder.path.length)
    return { ...entry, path, parent: folderOf(path) }
  })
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

export function newContentId(): string {
  return crypto.getRandomValues(new Uint32Array(4)).join('-')
}

export function piecesOf(contentId: string): IDBKeyRange {
  return IDBKeyRange.bound([contentId], [contentId, []])
}
