import { asList, isRecord, parseJson } from '@/foundation/values/json-values'
import { fromBase64 } from '@/platform/files/base64'
import { isHarnessAbortError, workspaceFileErrorText } from '../link/harness-errors'
import type { HarnessArtifact, HarnessWorkspaceFile } from '../link/harness-records'
import {
  harnessMirrorFilePath,
  harnessMirrorRoot,
  MIRROR_MANIFEST_FILE,
  normalizeArtifactPath,
} from './mirror-paths'

export interface HarnessMirrorItem extends HarnessArtifact {
  downloadState: 'pending' | 'downloading' | 'ready' | 'error'
  /** Once it is ready. */
  localPath?: string
  downloadError?: string
}

interface HarnessMirrorManifest {
  version: 1
  /** Only what has arrived whole. */
  files: Pick<HarnessArtifact, 'path' | 'bytes' | 'updatedAt'>[]
}

interface MirrorStore {
  exists(path: string): Promise<boolean>
  deleteDirectory(path: string): Promise<void>
  readFileText(path: string): Promise<string>
  writeFileText(path: string, text: string): Promise<void>
  writeFile(path: string, bytes: Uint8Array<ArrayBuffer>): Promise<void>
}

type OnUpdate = (items: HarnessMirrorItem[]) => void

export interface SessionPlace {
  hostDeviceId: string
  sessionId: string
}

interface DownloadOptions extends SessionPlace {
  item: HarnessMirrorItem
  readFile: (sessionId: string, path: string, signal?: AbortSignal) => Promise<HarnessWorkspaceFile>
  signal?: AbortSignal
  onUpdate?: OnUpdate
}

const INVALID_PATH = 'Invalid path'

const rootOf = ({ hostDeviceId, sessionId }: SessionPlace) =>
  harnessMirrorRoot(hostDeviceId, sessionId)

const isSameFile = (
  a: Pick<HarnessArtifact, 'bytes' | 'updatedAt'>,
  b: Pick<HarnessArtifact, 'bytes' | 'updatedAt'>,
) => a.bytes === b.bytes && a.updatedAt === b.updatedAt

/** Copies of the files of a session that the user has opened. Nothing is fetched before that. */
export class HarnessWorkspaceMirror {
  private readonly items = new Map<string, HarnessMirrorItem[]>()
  private readonly syncing = new Map<string, Promise<unknown>>()

  constructor(private readonly fs: MirrorStore) {}

  getItems(place: SessionPlace): HarnessMirrorItem[] {
    return this.items.get(rootOf(place)) ?? []
  }

  /** Compares the files of the session with what is here. One run after the other. */
  async sync(
    options: SessionPlace & { artifacts: HarnessArtifact[]; onUpdate?: OnUpdate },
  ): Promise<HarnessMirrorItem[]> {
    const root = rootOf(options)
    const before = this.syncing.get(root)
    const run = Promise.resolve(before)
      .catch(() => undefined)
      .then(() => this.compare(root, options))
    this.syncing.set(root, run)
    try {
      return await run
    } finally {
      if (this.syncing.get(root) === run) this.syncing.delete(root)
    }
  }

  /** A copy that is still there, whatever the computer has by now. */
  async cachedItem(place: SessionPlace, path: string): Promise<HarnessMirrorItem | null> {
    const localPath = normalizeArtifactPath(path)
    if (!localPath) return null
    const root = rootOf(place)
    const known = this.getItems(place).find((item) => item.path === localPath)
    const copy =
      known?.downloadState === 'ready'
        ? known
        : (await this.readManifest(root)).find((file) => file.path === localPath)
    const { hostDeviceId, sessionId } = place
    if (
      !copy ||
      !(await this.fs.exists(harnessMirrorFilePath(hostDeviceId, sessionId, localPath)))
    ) {
      return null
    }
    return { ...known, ...copy, downloadState: 'ready', localPath, downloadError: undefined }
  }

  /** The item with its copy, or with what went wrong; null when the user has given up. */
  async ensureDownloaded(options: DownloadOptions): Promise<HarnessMirrorItem | null> {
    const { item, signal, onUpdate } = options
    if (signal?.aborted) return null
    const copy = await this.cachedItem(options, item.path)
    if (copy && isSameFile(copy, item)) return copy
    const path = normalizeArtifactPath(item.path)
    const root = rootOf(options)
    if (!path) {
      const refused = { ...item, downloadState: 'error' as const, downloadError: INVALID_PATH }
      this.patch(root, refused, {}, onUpdate)
      return refused
    }
    await this.download(root, { ...item, path, downloadState: 'pending' }, options)
    if (signal?.aborted) return null
    return this.getItems(options).find((known) => known.path === path) ?? null
  }

  /**
   * For a session that was taken back to an earlier message: its files may be others now. They stay
   * listed, for the computer tells of them again only when the list has changed.
   */
  async clear(place: SessionPlace): Promise<void> {
    const root = rootOf(place)
    const items = this.getItems(place).map(
      ({ localPath, downloadError, ...item }): HarnessMirrorItem => ({
        ...item,
        downloadState: 'pending',
      }),
    )
    this.items.set(root, items)
    this.syncing.delete(root)
    await this.fs.deleteDirectory(root).catch(() => undefined)
  }

  private async compare(
    root: string,
    { artifacts, onUpdate }: { artifacts: HarnessArtifact[]; onUpdate?: OnUpdate },
  ): Promise<HarnessMirrorItem[]> {
    const copies = await this.readManifest(root)
    const items = artifacts.map((artifact): HarnessMirrorItem => {
      const path = normalizeArtifactPath(artifact.path)
      if (!path) return { ...artifact, downloadState: 'error', downloadError: INVALID_PATH }
      const isHere = copies.some((copy) => copy.path === path && isSameFile(copy, artifact))
      return isHere
        ? { ...artifact, path, downloadState: 'ready', localPath: path }
        : { ...artifact, path, downloadState: 'pending' }
    })
    this.items.set(root, items)
    onUpdate?.(items)
    if (copies.length > 0) await this.writeManifest(root)
    return items
  }

  private async download(
    root: string,
    item: HarnessMirrorItem,
    { sessionId, readFile, signal, onUpdate }: DownloadOptions,
  ): Promise<void> {
    const mark = (changes: Partial<HarnessMirrorItem>) =>
      this.patch(root, item, { downloadError: undefined, ...changes }, onUpdate)
    mark({ downloadState: 'downloading' })
    try {
      const file = await readFile(sessionId, item.path, signal)
      if (signal?.aborted) {
        mark({ downloadState: 'pending' })
        return
      }
      const target = `${root}/${item.path}`
      if (file.encoding === 'base64') await this.fs.writeFile(target, fromBase64(file.content))
      else await this.fs.writeFileText(target, file.content)
      const { bytes, updatedAt } = file
      mark({ downloadState: 'ready', localPath: item.path, bytes, updatedAt })
      await this.writeManifest(root)
    } catch (error) {
      if (signal?.aborted || isHarnessAbortError(error)) mark({ downloadState: 'pending' })
      else mark({ downloadState: 'error', downloadError: workspaceFileErrorText(error) })
    }
  }

  /** Changes the item of this path, which may not be in the list yet. */
  private patch(
    root: string,
    item: HarnessMirrorItem,
    changes: Partial<HarnessMirrorItem>,
    onUpdate?: OnUpdate,
  ): void {
    const items = this.items.get(root) ?? []
    const place = items.findIndex(({ path }) => path === item.path)
    const changed = { ...(items[place] ?? item), ...changes }
    const next = place < 0 ? [...items, changed] : items.with(place, changed)
    this.items.set(root, next)
    onUpdate?.(next)
  }

  private async readManifest(root: string): Promise<HarnessMirrorManifest['files']> {
    const text = await this.fs.readFileText(`${root}/${MIRROR_MANIFEST_FILE}`).catch(() => '')
    const manifest = parseJson(text)
    if (!isRecord(manifest) || manifest.version !== 1) return []
    return asList(manifest.files) as HarnessMirrorManifest['files']
  }

  private writeManifest(root: string): Promise<void> {
    const files = (this.items.get(root) ?? [])
      .filter(({ downloadState }) => downloadState === 'ready')
      .map(({ path, bytes, updatedAt }) => ({ path, bytes, updatedAt }))
    const manifest: HarnessMirrorManifest = { version: 1, files }
    return this.fs.writeFileText(`${root}/${MIRROR_MANIFEST_FILE}`, JSON.stringify(manifest))
  }
}
