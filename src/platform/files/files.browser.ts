import { folderOf, resolvePath } from './data-path'
import { FileDatabase } from './file-database.browser'
import {
  allEntriesInside,
  appendPieces,
  type Change,
  cutIntoPieces,
  ensureFolder,
  entriesAt,
  entriesIn,
  existingEntry,
  type FileRecord,
  fileRecordAt,
  joinPieces,
  keyOf,
  newContentId,
  piecesOf,
  putFile,
  putPieces,
  readPieces,
  relocatedEntries,
  removeContent,
  removeEntries,
} from './file-records.browser'
import { type DataEntry, type DataFiles, isSameStamp, MissingPathError } from './files'
import { wholeFileReading } from './whole-file-reading'

/** The data directory in the browser's own database. */
export async function openBrowserFiles(databaseName = 'orbel-files'): Promise<DataFiles> {
  const database = new FileDatabase(databaseName)
  await database.connect()

  async function find(path: string): Promise<FileRecord> {
    const entry = await (await database.connect()).get('entries', keyOf(path))
    if (!entry) throw new MissingPathError(path)
    return entry
  }

  async function read(path: string): Promise<Uint8Array<ArrayBuffer>> {
    const clean = resolvePath(path)
    const reading = (await database.connect()).transaction(['entries', 'contents'])
    const entry = await reading.objectStore('entries').get(keyOf(clean))
    if (!entry) throw new MissingPathError(clean)
    if (entry.isDirectory) throw new Error(`This is a folder: ${clean}`)
    return joinPieces(await reading.objectStore('contents').getAll(piecesOf(entry.contentId)))
  }

  let isAskedToKeep = false

  return {
    /** Browsers clear what a site has stored when room is short, unless they were asked not to. */
    keep() {
      if (isAskedToKeep) return
      isAskedToKeep = true
      void navigator.storage?.persist?.().catch(() => undefined)
    },

    async list(path) {
      const folder = resolvePath(path)
      const entries = await (await database.connect()).getAll('entries', entriesIn(folder))
      if (!entries.length && folder && !(await find(folder)).isDirectory) {
        throw new Error(`This is no folder: ${folder}`)
      }
      return entries.map(toEntry)
    },

    async stat(path) {
      const clean = resolvePath(path)
      return clean ? toEntry(await find(clean)) : ROOT
    },

    ...wholeFileReading(read),

    async readTexts(paths) {
      const clean = paths.map(resolvePath)
      const reading = (await database.connect()).transaction(['entries', 'contents'])
      const entries = await entriesAt(reading, clean)
      const texts = clean.map(async (path) => {
        const entry = entries.get(path)
        if (!entry || entry.isDirectory) return null
        const pieces = await reading.objectStore('contents').getAll(piecesOf(entry.contentId))
        return new TextDecoder().decode(joinPieces(pieces))
      })
      return Promise.all(texts)
    },

    async write(path, content) {
      const target = resolvePath(path)
      const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
      const pieces = cutIntoPieces(bytes)
      const file = { size: bytes.length, mtimeMs: Date.now(), contentId: newContentId() }
      await database.change((tx) =>
        Promise.all([putFile(tx, target, file), putPieces(tx, file.contentId, pieces)]),
      )
    },

    async writeOver(path, content, seen) {
      const target = resolvePath(path)
      const pieces = cutIntoPieces(content)
      const file = { size: content.length, mtimeMs: Date.now(), contentId: newContentId() }
      return database.changeTogether(async (tx) => {
        const entries = tx.objectStore('entries')
        // Each answer of the database takes its time: these two come together.
        const [replaced, folder] = await Promise.all([
          entries.get(keyOf(target)),
          entries.get(keyOf(folderOf(target))),
        ])
        if (!isSameStamp(replaced, seen)) return null
        if (!folder?.isDirectory) await ensureFolder(tx, folderOf(target))
        const record = fileRecordAt(target, file, replaced)
        await Promise.all([
          entries.put(record),
          putPieces(tx, file.contentId, pieces),
          replaced && removeContent(tx, replaced),
        ])
        return toEntry(record)
      })
    },

    async append(path, content) {
      const target = resolvePath(path)
      const added = content.slice()
      await database.change(async (tx) => {
        const file = await tx.objectStore('entries').get(keyOf(target))
        const contentId = file?.contentId ?? newContentId()
        const size = (file?.size ?? 0) + added.length
        await putFile(tx, target, { size, mtimeMs: Date.now(), contentId })
        await appendPieces(tx, contentId, added)
      })
    },

    async makeFolder(path) {
      const folder = resolvePath(path)
      await database.change((tx) => ensureFolder(tx, folder))
    },

    async removeFile(path) {
      const target = resolvePath(path)
      await database.change(async (tx) => {
        const file = await existingEntry(tx, target)
        if (file.isDirectory) throw new Error(`This is a folder: ${target}`)
        await removeEntries(tx, [file])
      })
    },

    async removeFolder(path, recursive) {
      const target = resolvePath(path)
      await database.change(async (tx) => {
        const folder = await existingEntry(tx, target)
        if (!folder.isDirectory) throw new Error(`This is no folder: ${target}`)
        const inside = await allEntriesInside(tx, target)
        if (inside.length && !recursive) throw new Error(`This folder is not empty: ${target}`)
        await removeEntries(tx, [folder, ...inside])
      })
    },

    async rename(from, to) {
      const [source, target] = [resolvePath(from), resolvePath(to)]
      await database.change(async (tx) => {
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
      })
    },

    async copy(from, to) {
      const [source, target] = [resolvePath(from), resolvePath(to)]
      const copyFile = async (tx: Change, file: FileRecord, path: string) => {
        const contentId = newContentId()
        await putPieces(tx, contentId, await readPieces(tx, file.contentId))
        await putFile(tx, path, { size: file.size, mtimeMs: Date.now(), contentId })
      }
      await database.change(async (tx) => {
        const copied = await existingEntry(tx, source)
        if (!copied.isDirectory) return copyFile(tx, copied, target)
        for (const entry of await relocatedEntries(tx, source, target)) {
          const path = `${entry.parent}/${entry.name}`
          await (entry.isDirectory ? ensureFolder(tx, path) : copyFile(tx, entry, path))
        }
      })
    },
  }
}

const ROOT: DataEntry = { name: '', isDirectory: true, size: 0, mtimeMs: 0 }

function toEntry({ name, isDirectory, size, mtimeMs }: FileRecord): DataEntry {
  return { name, isDirectory, size, mtimeMs }
}
