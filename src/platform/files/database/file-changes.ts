import {
  allEntriesInside,
  appendPieces,
  type Change,
  ensureFolder,
  existingEntry,
  type FileRecord,
  keyOf,
  newContentId,
  putFile,
  putPieces,
  readPieces,
  relocatedEntries,
  removeEntries,
} from './file-records'

/** What can be done to the files, each in one transaction. They know of nothing but what they are given. */
const fileChanges = {
  async write(tx: Change, target: string, pieces: ArrayBuffer[]) {
    const size = pieces.reduce((sum, piece) => sum + piece.byteLength, 0)
    const file = { size, mtimeMs: Date.now(), contentId: newContentId() }
    await Promise.all([putFile(tx, target, file), putPieces(tx, file.contentId, pieces)])
  },

  async append(tx: Change, target: string, added: ArrayBuffer) {
    const file = await tx.objectStore('entries').get(keyOf(target))
    const contentId = file?.contentId ?? newContentId()
    const size = (file?.size ?? 0) + added.byteLength
    await putFile(tx, target, { size, mtimeMs: Date.now(), contentId })
    await appendPieces(tx, contentId, new Uint8Array(added))
  },

  makeFolder: ensureFolder,

  async removeFile(tx: Change, target: string) {
    const file = await existingEntry(tx, target)
    if (file.isDirectory) throw new Error(`This is a folder: ${target}`)
    await removeEntries(tx, [file])
  },

  async removeFolder(tx: Change, target: string, recursive: boolean) {
    const folder = await existingEntry(tx, target)
    if (!folder.isDirectory) throw new Error(`This is no folder: ${target}`)
    const inside = await allEntriesInside(tx, target)
    if (inside.length && !recursive) throw new Error(`This folder is not empty: ${target}`)
    await removeEntries(tx, [folder, ...inside])
  },

  async rename(tx: Change, source: string, target: string) {
    const entries = tx.objectStore('entries')
    const moved = await existingEntry(tx, source)
    if (source === target) return
    if (moved.isDirectory) {
      const inside = await allEntriesInside(tx, source)
      const relocated = await relocatedEntries(tx, source, target)
      await Promise.all(inside.map(({ parent, name }) => entries.delete([parent, name])))
      await Promise.all(relocated.map((entry) => entries.put(entry)))
    } else {
      await putFile(tx, target, moved)
    }
    await entries.delete(keyOf(source))
  },

  async copy(tx: Change, source: string, target: string) {
    const copied = await existingEntry(tx, source)
    if (!copied.isDirectory) return copyFile(tx, copied, target)
    for (const entry of await relocatedEntries(tx, source, target)) {
      const path = `${entry.parent}/${entry.name}`
      await (entry.isDirectory ? ensureFolder(tx, path) : copyFile(tx, entry, path))
    }
  },
}

async function copyFile(tx: Change, file: FileRecord, path: string): Promise<void> {
  const contentId = newContentId()
  await putPieces(tx, contentId, await readPieces(tx, file.contentId))
  await putFile(tx, path, { size: file.size, mtimeMs: Date.now(), contentId })
}

type FileChanges = typeof fileChanges
type InputOf<Work> = Work extends (tx: Change, ...input: infer Input) => unknown ? Input : never

type PlainChange = {
  [Name in keyof FileChanges]: [name: Name, ...input: InputOf<FileChanges[Name]>]
}[keyof FileChanges]

/** A change with what it is given: it can be stored, and done by another page. */
export type AskedChange = PlainChange | [name: 'once', id: string, change: PlainChange]

/** A killed browser may forget that a stored change has been done, and it would undo newer ones. */
export const onlyOnce = (change: AskedChange): AskedChange =>
  change[0] === 'once' ? change : ['once', newContentId(), change]

export async function carryOut(tx: Change, change: AskedChange): Promise<void> {
  if (change[0] !== 'once') {
    const [name, ...input] = change
    const work = fileChanges[name] as (tx: Change, ...input: unknown[]) => Promise<void>
    return work(tx, ...input)
  }
  const [, id, asked] = change
  const contents = tx.objectStore('contents')
  if (await contents.getKey([id, 0])) return
  await contents.put(new ArrayBuffer(0), [id, 0])
  await carryOut(tx, asked)
}
