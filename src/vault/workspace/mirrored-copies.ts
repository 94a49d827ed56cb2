import { takeTurns } from '@/foundation/async/take-turns'
import { resolvePath } from '@/platform/files/data-path'
import type { TransferWatch } from '../files/url-transfer'
import type { VaultEntry, VaultFileSystem } from '../files/vault-file-system'
import {
  type ArtifactMirrorManifest,
  CLOUD_MIRROR_MANIFEST_FILE,
  emptyMirrorManifest,
  isMirrorManifest,
  toWorkspaceRelativePath,
} from './artifact-mirror-manifest'

/** No two downloads share a file, also when a chat was closed and opened again meanwhile. */
let arrivals = 0

/** The copies in one chat's folder, with the manifest that says what they are copies of. */
export class MirroredCopies {
  private readonly storeRoot: string
  private readonly takeTurns = takeTurns(1)

  constructor(
    private readonly workspaceFS: VaultFileSystem,
    private readonly folder: string,
  ) {
    this.storeRoot = workspaceFS.getRootDir()
  }

  /** False once another account's workspaces have taken the place of these. */
  isInPlace(): boolean {
    return this.workspaceFS.getRootDir() === this.storeRoot
  }

  private pathOf(artifactPath: string): string {
    const relative = toWorkspaceRelativePath(artifactPath)
    const path = resolvePath(`${this.folder}/${relative}`)
    if (!relative || path === this.manifestPath || !this.isInPlace()) {
      throw new Error('Invalid workspace path')
    }
    return path
  }

  /**
   * Says whether the copy took its place. That is asked once all of it has arrived: by then the
   * file may have changed again, or be gone.
   */
  async download(
    artifactPath: string,
    url: string,
    isWanted: () => boolean,
    watch: TransferWatch,
  ): Promise<boolean> {
    const path = this.pathOf(artifactPath)
    arrivals += 1
    const arriving = `${this.folder}/.arriving-${arrivals}`
    await this.workspaceFS.downloadUrlToFile(arriving, url, {}, watch)
    const isPlaced = isWanted()
    if (isPlaced) await this.workspaceFS.rename(arriving, path)
    else await this.workspaceFS.deleteFile(arriving).catch(() => undefined)
    return isPlaced
  }

  async readText(artifactPath: string): Promise<string> {
    return this.workspaceFS.readFileText(this.pathOf(artifactPath))
  }

  /** A folder may have taken the place of the file; it stays. */
  async remove(artifactPath: string): Promise<void> {
    const entry = await this.statCopy(artifactPath).catch(() => null)
    if (!entry || entry.isDirectory) return
    await this.workspaceFS.deleteFile(this.pathOf(artifactPath)).catch(() => undefined)
  }

  private async statCopy(artifactPath: string): Promise<VaultEntry> {
    return this.workspaceFS.stat(this.pathOf(artifactPath))
  }

  private get manifestPath(): string {
    return `${this.folder}/${CLOUD_MIRROR_MANIFEST_FILE}`
  }

  async readManifest(): Promise<ArtifactMirrorManifest> {
    try {
      const stored: unknown = JSON.parse(await this.workspaceFS.readFileText(this.manifestPath))
      return isMirrorManifest(stored) ? stored : emptyMirrorManifest()
    } catch {
      return emptyMirrorManifest()
    }
  }

  /** Copies arrive at the same time: no change may be based on a manifest that another replaces. */
  changeManifest(
    change: (manifest: ArtifactMirrorManifest) => ArtifactMirrorManifest,
  ): Promise<void> {
    return this.takeTurns(async () => {
      const manifest = change(await this.readManifest())
      if (!this.isInPlace()) return
      await this.workspaceFS.writeFileText(this.manifestPath, JSON.stringify(manifest, null, 2))
    })
  }
}
