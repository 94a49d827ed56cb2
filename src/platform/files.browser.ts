import { type IDBPDatabase, openDB } from 'idb'
import { nameOf, resolvePath } from './data-path'
import {
  appendPieces,
  type Change,
  cutIntoPieces,
  ensureFolder,
  existingEntry,
  type FileRecord,
  type FileRecords,
  joinPieces,
  newContentId,
  pathsInside,
  piecesOf,
  putFile,
  putPieces,
  readPieces,
  relocatedTree,
  removeEntries,
} from './file-records.browser'
import { type DataEntry, type DataFiles, MissingPathError } from './files'

/** The data directory in the browser's own database. */
export async function openBrowserFiles(databaseName = 'orbel-files'): Promise<DataFiles> {
  let opened = open()
  await opened

  function open(): Promise<IDBPDatabase<FileRecords>> {
    return openDB<FileRecords>(databaseName, 1, {
      upgrade(database) {
        database.createObjectStore('entries', { keyPath: 'path' }).createIndex('parent', 'parent')
        database.createObjectStore('contents')
      },
      // Some web views drop the connection while the app is in the background.
      terminated() {
        opened = open()
      },
    })
  }

  /** All of the work is kept, or nothing of it. */
  async function change(work: (change: Change) => Promise<unknown>): Promise<void> {
    const transaction = (await opened).transaction(['entries', 'contents'], 'readwrite')
    const kept = transaction.done
    kept.catch(() => undefined)
    try {
      await work(transaction)
    } catch (error) {
      if (!transaction.error) transaction.abort()
      throw error
    }
    await kept
  }

  async function find(path: string): Promise<FileRecord> {
    const entry = await (await opened).get('entries', path)
    if (!entry) throw new MissingPathError(path)
    return entry
  }

  async function read(path: string): Promise<Uint8Array<ArrayBuffer>> {
    const clean = resolvePath(path)
    const reading = (await opened).transaction(['entries', 'contents'])
    const entry = await reading.objectStore('entries').get(clean)
    if (!entry) throw new MissingPathError(clean)
    if (entry.isDirectory) throw new Error(`This is a folder: ${clean}`)
    return joinPieces(await reading.objectStore('contents').getAll(piecesOf(entry.contentId)))
  }

  return {
    async list(path) {
      const folder = resolvePath(path)
      const entries = await (await opened).getAllFromIndex('entries', 'parent', folder)
      if (!entries.length && folder && !(await find(folder)).isDirectory) {
        throw new Error(`This is no folder: ${folder}`)
      }
      return entries.map(toEntry)
    },

    async stat(path) {
      const clean = resolvePath(path)
      return clean ? toEntry(await find(clean)) : ROOT
    },

    read,

    readText: async (path) => new TextDecoder().decode(await read(path)),

    async readChunks(path, chunkBytes, onChunk) {
      const bytes = await read(path)
      for (let start = 0; start < bytes.length; start += chunkBytes) {
        await onChunk(bytes.slice(start, start + chunkBytes))
      }
    },

    async write(path, content) {
      const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
      const pieces = cutIntoPieces(bytes)
      const file = {
        path: resolvePath(path),
        size: bytes.length,
        mtimeMs: Date.now(),
        contentId: newContentId(),
      }
      await change(async (tx) => {
        await putFile(tx, file)
        await putPieces(tx, file.contentId, pieces)
      })
    },

    async append(path, content) {
      const clean = resolvePath(path)
      const added = content.slice()
      await change(async (tx) => {
        const file = await tx.objectStore('entries').get(clean)
        const contentId = file?.contentId ?? newContentId()
        const size = (file?.size ?? 0) + added.length
        await putFile(tx, { path: clean, size, mtimeMs: Date.now(), contentId })
        await appendPieces(tx, contentId, added)
      })
    },

    async makeFolder(path) {
      const folder = resolvePath(path)
      await change((tx) => ensureFolder(tx, folder))
    },

    async removeFile(path) {
      const clean = resolvePath(path)
      await change(async (tx) => {
        const file = await existingEntry(tx, clean)
        if (file.isDirectory) throw new Error(`This is a folder: ${clean}`)
        await removeEntries(tx, [file])
      })
    },

    async removeFolder(path, recursive) {
      const clean = resolvePath(path)
      await change(async (tx) => {
        const folder = await existingEntry(tx, clean)
        if (!folder.isDirectory) throw new Error(`This is no folder: ${clean}`)
        const inside = await tx.objectStore('entries').getAll(pathsInside(clean))
        if (inside.length && !recursive) throw new Error(`This folder is not empty: ${clean}`)
        await removeEntries(tx, [folder, ...inside])
      })
    },

    async rename(from, to) {
      const [source, target] = [resolvePath(from), resolvePath(to)]
      await change(async (tx) => {
        const entries = tx.objectStore('entries')
        const moved = await existingEntry(tx, source)
        if (source === target) return
        if (moved.isDirectory) {
          const tree = await relocatedTree(tx, moved, target)
          await entries.delete(pathsInside(source))
          await Promise.all(tree.map((entry) => entries.put(entry)))
        } else {
          await putFile(tx, { ...moved, path: target })
        }
        await entries.delete(source)
      })
    },

    async copy(from, to) {
      const [source, target] = [resolvePath(from), resolvePath(to)]
      await change(async (tx) => {
        const copied = await existingEntry(tx, source)
        const copies = copied.isDirectory
          ? await relocatedTree(tx, copied, target)
          : [{ ...copied, path: target }]
        for (const copy of copies) {
          if (copy.isDirectory) {
            await tx.objectStore('entries').put(copy)
            continue
          }
          const contentId = newContentId()
          await putPieces(tx, contentId, await readPieces(tx, copy.contentId))
          await putFile(tx, { ...copy, mtimeMs: Date.now(), contentId })
        }
      })
    },

    displayUrl: async (path, mimeType) =>
      URL.createObjectURL(new Blob([await read(path)], { type: mimeType })),
  }
}

const ROOT: DataEntry = { name: '', isDirectory: true, size: 0, mtimeMs: 0 }

function toEntry({ path, isDirectory, size, mtimeMs }: FileRecord): DataEntry {
  return { name: nameOf(path), isDirectory, size, mtimeMs }
}
