import { resolvePath } from './data-path'
import { FileDatabase } from './database/file-database'
import {
  cutIntoPieces,
  entriesAt,
  entriesIn,
  type FileRecord,
  joinPieces,
  keyOf,
  lookAround,
  newContentId,
  piecesOf,
  putFileAt,
  putPieces,
} from './database/file-records'
import { type DataEntry, type DataFiles, isSameStamp, MissingPathError } from './files'
import { wholeFileReading, wholeText } from './whole-file-reading'

/** The data directory in the browser's own database. */
export async function openBrowserFiles(databaseName = 'orbel-files'): Promise<DataFiles> {
  const database = new FileDatabase(databaseName)
  await database.connect()

  const find = (path: string): Promise<FileRecord> =>
    database.read(async (reading) => {
      const entry = await reading.objectStore('entries').get(keyOf(path))
      if (!entry) throw new MissingPathError(path)
      return entry
    })

  const read = (path: string): Promise<Uint8Array<ArrayBuffer>> =>
    database.read(async (reading) => {
      const clean = resolvePath(path)
      const entry = await reading.objectStore('entries').get(keyOf(clean))
      if (!entry) throw new MissingPathError(clean)
      if (entry.isDirectory) throw new Error(`This is a folder: ${clean}`)
      return joinPieces(await reading.objectStore('contents').getAll(piecesOf(entry.contentId)))
    })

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
      const entries = await database.read((reading) =>
        reading.objectStore('entries').getAll(entriesIn(folder)),
      )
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
      return database.read(async (reading) => {
        const entries = await entriesAt(reading, clean)
        const texts = clean.map(async (path) => {
          const entry = entries.get(path)
          if (!entry || entry.isDirectory) return null
          const pieces = await reading.objectStore('contents').getAll(piecesOf(entry.contentId))
          return wholeText(joinPieces(pieces))
        })
        return Promise.all(texts)
      })
    },

    async write(path, content) {
      const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
      await database.change('write', resolvePath(path), cutIntoPieces(bytes))
    },

    async writeOver(path, content, seen) {
      const target = resolvePath(path)
      const pieces = cutIntoPieces(content)
      const file = { size: content.length, mtimeMs: Date.now(), contentId: newContentId() }
      return database.changeTogether(async (tx) => {
        const place = await lookAround(tx, target)
        if (!isSameStamp(place.entry, seen)) return null
        const [record] = await Promise.all([
          putFileAt(tx, place, file),
          putPieces(tx, file.contentId, pieces),
        ])
        return toEntry(record)
      })
    },

    append: async (path, content) =>
      database.change('append', resolvePath(path), content.slice().buffer),
    makeFolder: async (path) => database.change('makeFolder', resolvePath(path)),
    removeFile: async (path) => database.change('removeFile', resolvePath(path)),
    removeFolder: async (path, recursive) =>
      database.change('removeFolder', resolvePath(path), recursive),
    rename: async (from, to) => database.change('rename', resolvePath(from), resolvePath(to)),
    copy: async (from, to) => database.change('copy', resolvePath(from), resolvePath(to)),
    resume: () => void database.resume(),
  }
}

const ROOT: DataEntry = { name: '', isDirectory: true, size: 0, mtimeMs: 0 }

function toEntry({ name, isDirectory, size, mtimeMs }: FileRecord): DataEntry {
  return { name, isDirectory, size, mtimeMs }
}
