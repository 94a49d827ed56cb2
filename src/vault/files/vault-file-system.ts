import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { mimeTypeForPath } from '@/foundation/values/file-kinds'
import { resolvePath } from '@/platform/files/data-path'
import type { UploadAnswer } from '@/platform/files/file-transfer'
import type { DataEntry, DataFiles, FileStamp } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import { UnsavedTexts } from './unsaved-texts'
import { downloadFile, type TransferHost, type TransferWatch, uploadFile } from './url-transfer'

export interface VaultEntry {
  /** Relative to the root of the store. */
  path: string
  /** Bytes; 0 for folders. */
  size: number
  mtimeMs: number
  isDirectory: boolean
}

export interface VaultDirUsage {
  totalBytes: number
  fileCount: number
}

const VAULT_READ_CHUNK_BYTES = 1024 * 1024

/**
 * The files of the notes vault, or of the chat workspaces, below one root folder of the data
 * directory. Which folder that is changes with the account. No path reaches outside of it.
 */
export class VaultFileSystem {
  readonly unsavedTexts = new UnsavedTexts()
  private rootDir = ''

  constructor(
    environment = 'dev',
    readonly prefix: 'vault' | 'workspace' = 'vault',
    private readonly host: TransferHost = getHost(),
  ) {
    this.setEnv(environment)
  }

  private get files(): DataFiles {
    return this.host.files
  }

  /** An account keeps its folder; only the store's own name in it changes. */
  setEnv(environment: string): void {
    const leaf = environment === 'prod' ? this.prefix : `${this.prefix}-${environment}`
    const [users, account, ...inside] = this.rootDir.split('/')
    this.rootDir = users === 'users' && inside.length ? `users/${account}/${leaf}` : leaf
  }

  setRootDir(path: string): void {
    this.rootDir = path.replace(/^\/+|\/+$/g, '')
  }

  getRootDir(): string {
    return this.rootDir
  }

  /** The path in the data directory. */
  vaultPath(path: string): string {
    const inside = resolvePath(path)
    return inside ? `${this.rootDir}/${inside}` : this.rootDir
  }

  async ensureRoot(): Promise<void> {
    // What is written next reports what is wrong.
    await this.files.makeFolder(this.rootDir).catch(() => undefined)
  }

  /** Folder before content, hidden names left out; a folder that cannot be read seems empty. */
  async listFiles(folder = '', recursive = true): Promise<VaultEntry[]> {
    return this.list(folder, recursive, () => undefined)
  }

  /**
   * Like `listFiles`, but fails when any folder cannot be read: the sync must not take an unread
   * folder for one whose notes were deleted.
   */
  async listAllFiles(onUnfinished?: (path: string) => void): Promise<VaultEntry[]> {
    const fail = (error: unknown) => {
      throw error
    }
    return this.list('', true, fail, onUnfinished)
  }

  /** Folders side by side are read at the same time: one after another costs many times as much. */
  private async list(
    folder: string,
    recursive: boolean,
    onError: (error: unknown) => void,
    onUnfinished: (path: string) => void = () => undefined,
  ): Promise<VaultEntry[]> {
    try {
      const base = resolvePath(folder)
      const entries = await this.files.list(this.vaultPath(base))
      const pathOf = (name: string) => (base ? `${base}/${name}` : name)
      for (const { name } of entries) if (isUnfinished(name)) onUnfinished(pathOf(name))
      const found = entries
        .filter(({ name }) => !isSkippedName(name))
        .map(async ({ name, ...entry }) => {
          const path = pathOf(name)
          const inside =
            entry.isDirectory && recursive ? this.list(path, true, onError, onUnfinished) : []
          return [{ path, ...entry }, ...(await inside)]
        })
      return (await Promise.all(found)).flat()
    } catch (error) {
      onError(error)
      return []
    }
  }

  async sumDirUsage(folder = ''): Promise<VaultDirUsage> {
    const files = (await this.listFiles(folder)).filter((entry) => !entry.isDirectory)
    return {
      totalBytes: files.reduce((sum, file) => sum + file.size, 0),
      fileCount: files.length,
    }
  }

  measureDiskUsage(): Promise<VaultDirUsage> {
    return this.sumDirUsage()
  }

  async readFile(path: string): Promise<Uint8Array<ArrayBuffer>> {
    return this.files.read(this.vaultPath(path))
  }

  async readFileText(path: string): Promise<string> {
    return this.files.readText(this.vaultPath(path))
  }

  /** In the order of the paths; null for each that cannot be read. */
  async readFileTexts(paths: string[]): Promise<(string | null)[]> {
    return this.files.readTexts(paths.map((path) => this.vaultPath(path)))
  }

  /** Hands the file over piece by piece, in order, waiting for each callback. */
  async forEachChunk(
    path: string,
    onChunk: (chunk: Uint8Array<ArrayBuffer>) => Promise<void> | void,
    chunkBytes = VAULT_READ_CHUNK_BYTES,
  ): Promise<void> {
    return this.files.readChunks(this.vaultPath(path), chunkBytes, onChunk)
  }

  /** SHA-256 in lower-case hexadecimal digits. */
  async hashFile(path: string): Promise<string> {
    const hash = sha256.create()
    await this.forEachChunk(path, (chunk) => void hash.update(chunk))
    return bytesToHex(hash.digest())
  }

  async writeFile(path: string, bytes: Uint8Array<ArrayBuffer>): Promise<void> {
    return this.files.write(this.vaultPath(path), bytes)
  }

  async writeFileText(path: string, text: string): Promise<void> {
    this.files.keep?.()
    return this.files.write(this.vaultPath(path), text)
  }

  /** Null when another file is there than was seen, or when no step can find that out. */
  async writeOver(
    path: string,
    bytes: Uint8Array<ArrayBuffer>,
    seen: FileStamp | undefined,
  ): Promise<DataEntry | null> {
    return (await this.files.writeOver?.(this.vaultPath(path), bytes, seen)) ?? null
  }

  /** No bytes create no file. */
  async appendFile(path: string, bytes: Uint8Array<ArrayBuffer>): Promise<void> {
    if (bytes.length) await this.files.append(this.vaultPath(path), bytes)
  }

  async downloadUrlToFile(
    path: string,
    url: string,
    headers = {},
    watch?: TransferWatch,
  ): Promise<void> {
    return downloadFile(this.host, this.vaultPath(path), url, headers, watch)
  }

  async uploadFileToUrl(
    path: string,
    url: string,
    headers = {},
    watch?: TransferWatch,
  ): Promise<UploadAnswer> {
    return uploadFile(this.host, this.vaultPath(path), url, headers, watch)
  }

  async stat(path: string): Promise<VaultEntry> {
    const { size, mtimeMs, isDirectory } = await this.files.stat(this.vaultPath(path))
    return { path, size, mtimeMs, isDirectory }
  }

  async exists(path: string): Promise<boolean> {
    return this.stat(path).then(
      () => true,
      () => false,
    )
  }

  async mkdir(path: string): Promise<void> {
    return this.files.makeFolder(this.vaultPath(path))
  }

  /** Removes what is at the path: a file, or a folder with all that is in it. */
  async deleteFile(path: string): Promise<void> {
    const target = this.vaultPath(path)
    await this.files.removeFile(target).catch(() => this.files.removeFolder(target, true))
  }

  async deleteDirectory(path: string, recursive = true): Promise<void> {
    return this.files.removeFolder(this.vaultPath(path), recursive)
  }

  /** A file whose move the system refuses is copied and then deleted. */
  async rename(from: string, to: string): Promise<void> {
    try {
      await this.files.rename(this.vaultPath(from), this.vaultPath(to))
    } catch (error) {
      const source = await this.stat(from).catch(() => null)
      if (!source || source.isDirectory) throw error
      await this.writeFile(to, await this.readFile(from))
      await this.deleteFile(from)
    }
  }

  /** The system copies by itself: a film would not fit into the page. */
  async copy(from: string, to: string): Promise<void> {
    return this.files.copy(this.vaultPath(from), this.vaultPath(to))
  }

  /** Removes the folders above a path that hold nothing at all; gives them, the deepest first. */
  async removeEmptyParentDirs(path: string): Promise<string[]> {
    const removed: string[] = []
    try {
      const folders = resolvePath(path).split('/').slice(0, -1)
      for (; folders.length; folders.pop()) {
        const folder = folders.join('/')
        if ((await this.files.list(this.vaultPath(folder))).length) break
        await this.deleteDirectory(folder, false)
        removed.push(folder)
      }
    } catch {
      // A folder that cannot be read or removed stays, and so do those above it.
    }
    return removed
  }

  /** A URL that the web view can show. In a browser it is an object URL, which its reader revokes. */
  async getMediaUrl(path: string): Promise<string> {
    return this.files.displayUrl(this.vaultPath(path), mediaType(path))
  }
}

export function isSkippedName(name: string): boolean {
  return name.startsWith('.') || isUnfinished(name)
}

/** What the sync has not sent or received whole lies among the notes. */
const isUnfinished = (name: string) => /\.sync-(upload-)?tmp$/.test(name)

/** Notes embed .ogg files as videos, whose player plays sound alone as well. */
function mediaType(path: string): string {
  if (path.toLowerCase().endsWith('.ogg')) return 'video/ogg'
  return mimeTypeForPath(path) ?? 'application/octet-stream'
}
