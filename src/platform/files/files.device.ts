import { Directory, Encoding, type FileInfo } from '@capacitor/filesystem'
import { fromBase64, toBase64 } from './base64'
import { folderOf, isInside, nameOf, resolvePath } from './data-path'
import type { FileReplacement, PhoneFilesystem } from './file-replacement.device'
import { type DataEntry, type DataFiles, MissingPathError, readTextsSingly } from './files'

const directory = Directory.Data
/** Enough for a large folder while many notes arrive. */
const LISTING_TRIES = 6

/** Real files in the app's private folder, kept by the phone's file plugin. */
export function createDeviceFiles(
  filesystem: PhoneFilesystem,
  { newPart, place, replace }: FileReplacement,
  toDisplayUrl: (uri: string) => string,
): DataFiles {
  /** Android looks at each file of a folder, and fails for them all when one has gone meanwhile. */
  async function readFolder(path: string, triesLeft = LISTING_TRIES): Promise<FileInfo[]> {
    try {
      return (await filesystem.readdir({ path, directory })).files
    } catch (error) {
      if (triesLeft <= 1) throw error
      return readFolder(path, triesLeft - 1)
    }
  }

  /** Does the work, and tells a missing path from the plugin's other failures. */
  async function at<Result>(path: string, work: () => Promise<Result>): Promise<Result> {
    try {
      return await work()
    } catch (error) {
      throw (await isMissing(path)) ? new MissingPathError(path) : error
    }
  }

  /** Only a listing can tell: the errors of other calls are in the words of the phone's language. */
  async function isMissing(path: string): Promise<boolean> {
    if (!path) return false
    try {
      const files = await readFolder(folderOf(path))
      return !files.some(({ name }) => name === nameOf(path))
    } catch {
      return isMissing(folderOf(path))
    }
  }

  async function stat(path: string): Promise<DataEntry> {
    return toEntry(await at(path, () => filesystem.stat({ path, directory })))
  }

  async function statFile(path: string): Promise<DataEntry> {
    const file = await stat(path)
    if (file.isDirectory) throw new Error(`This is a folder: ${path}`)
    return file
  }

  async function read(path: string, part = {}): Promise<Uint8Array<ArrayBuffer>> {
    const { data } = await at(path, () => filesystem.readFile({ path, directory, ...part }))
    return typeof data === 'string' ? fromBase64(data) : new Uint8Array(await data.arrayBuffer())
  }

  async function readText(path: string): Promise<string> {
    const file = resolvePath(path)
    const { data } = await at(file, () =>
      filesystem.readFile({ path: file, directory, encoding: Encoding.UTF8 }),
    )
    return typeof data === 'string' ? data : data.text()
  }

  async function write(path: string, content: Uint8Array<ArrayBuffer> | string): Promise<void> {
    const part = newPart()
    const data =
      typeof content === 'string'
        ? { data: content, encoding: Encoding.UTF8 }
        : { data: toBase64(content) }
    await filesystem.writeFile({ path: part, directory, ...data })
    await place(part, path)
  }

  /** What may go to the target: a file onto a file, anything to a free place. */
  async function clearance(source: string, target: string) {
    const { isDirectory } = await stat(source)
    const replaced = await stat(target).catch(() => null)
    if (replaced && (isDirectory || replaced.isDirectory)) {
      throw new Error(`Something is in the way: ${target}`)
    }
    if (isDirectory && isInside(target, source)) {
      throw new Error(`A folder cannot go into itself: ${source}`)
    }
    if (!replaced) await makeFolder(folderOf(target))
    return { isDirectory, isFree: !replaced }
  }

  async function makeFolder(path: string): Promise<void> {
    if (!path) return
    try {
      await filesystem.mkdir({ path, directory, recursive: true })
    } catch (error) {
      // The plugin fails for a folder that exists.
      if (!(await stat(path).catch(() => null))?.isDirectory) throw error
    }
  }

  return {
    async list(path) {
      const folder = resolvePath(path)
      const files = await at(folder, () => readFolder(folder))
      return files.map(toEntry).sort((a, b) => (a.name < b.name ? -1 : 1))
    },

    stat: async (path) => stat(resolvePath(path)),

    read: async (path) => read(resolvePath(path)),

    readText,
    readTexts: readTextsSingly(readText),

    async readChunks(path, chunkBytes, onChunk) {
      const file = resolvePath(path)
      const { size } = await statFile(file)
      for (let offset = 0; offset < size; offset += chunkBytes) {
        await onChunk(await read(file, { offset, length: chunkBytes }))
      }
    },

    write: async (path, content) => write(resolvePath(path), content),

    async append(path, content) {
      const file = resolvePath(path)
      const data = toBase64(content)
      await at(file, () => filesystem.appendFile({ path: file, directory, data })).catch(
        (error) => {
          if (error instanceof MissingPathError) return write(file, content)
          throw error
        },
      )
    },

    makeFolder: async (path) => makeFolder(resolvePath(path)),

    async removeFile(path) {
      const file = resolvePath(path)
      // On some phones the plugin's call would remove a folder with all that is in it.
      await statFile(file)
      await filesystem.deleteFile({ path: file, directory })
    },

    async removeFolder(path, recursive) {
      const folder = resolvePath(path)
      if (!(await stat(folder)).isDirectory) throw new Error(`This is no folder: ${folder}`)
      await filesystem.rmdir({ path: folder, directory, recursive })
    },

    async rename(from, to) {
      const [source, target] = [resolvePath(from), resolvePath(to)]
      const { isFree } = await clearance(source, target)
      if (isFree) await filesystem.rename({ from: source, to: target, directory })
      else if (source !== target) await replace(source, target)
    },

    async copy(from, to) {
      const [source, target] = [resolvePath(from), resolvePath(to)]
      const { isDirectory } = await clearance(source, target)
      const copied = isDirectory ? target : newPart()
      await filesystem.copy({ from: source, to: copied, directory })
      if (!isDirectory) await place(copied, target)
    },

    /** Under the same URL, a web view would go on showing the picture that the file held before. */
    async displayUrl(path) {
      const { mtimeMs } = await stat(resolvePath(path))
      return `${toDisplayUrl(await fileUri(filesystem, path))}?${mtimeMs}`
    },
  }
}

/** The system's own name of a file, for other plugins. */
export async function fileUri(filesystem: PhoneFilesystem, path: string): Promise<string> {
  return (await filesystem.getUri({ path: resolvePath(path), directory })).uri
}

function toEntry({ name, type, size, mtime }: FileInfo): DataEntry {
  const isDirectory = type === 'directory'
  return { name, isDirectory, size: isDirectory ? 0 : (size ?? 0), mtimeMs: mtime ?? 0 }
}
