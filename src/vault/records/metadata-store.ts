import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import { begunUploadsFilePath } from '../accounts/account-storage-layout'
import { type Clock, systemClock } from '../clock'
import { writeDataTextFile } from '../files/data-text-files'
import { isWithinVaultPath } from '../files/vault-paths'
import { WritePace } from '../write-pace'
import { BegunUploads } from './begun-uploads'
import {
  earlierVersionsOf,
  newVaultMetadata,
  type PrivateSyncFailure,
  parseMetadataDocument,
  type SyncFileState,
  type SyncMetadataDocument,
  type VaultSyncMetadata,
} from './metadata-document'
import { readMetadataSources } from './metadata-sources'

export type SyncedVersion = Pick<SyncFileState, 'versionId' | 'syncSeq'>

type LocalContent = Pick<SyncFileState, 'hash' | 'size' | 'mtimeMs'>

const NO_CONTENT: LocalContent = { hash: '', size: 0, mtimeMs: 0 }

/**
 * The document can be megabytes long, and every note that arrives changes it: written for each of
 * them, it would take longer than they do.
 */
const SHORTEST_REST_MS = 3000

/** What the sync knows about every path between cycles and starts, in one file for each account. */
export class SyncMetadataStore {
  /** Why the last write failed, as on a full disk; nothing when it did not. */
  saveError: unknown
  private db: SyncMetadataDocument = { vaults: {} }
  private begunUploads: BegunUploads
  /** Where `db` is kept; unknown until it has been read. */
  private filePath: string | undefined
  private accountId: string | null = null
  private hydrateGeneration = 0
  private readyPromise: Promise<void>
  private writeQueue: Promise<void> = Promise.resolve()
  /** The document whose newest state the next write in the queue will take. */
  private awaitingWrite: SyncMetadataDocument | undefined
  private readonly pace: WritePace
  /** By path, the versions that have come from the server since the document was last written. */
  private unsavedArrivals = new Map<string, string>()

  constructor(
    private env = 'dev',
    private readonly files: DataFiles = getHost().files,
    private readonly clock: Clock = systemClock,
  ) {
    this.pace = new WritePace(SHORTEST_REST_MS, clock)
    this.begunUploads = this.openBegunUploads()
    this.readyPromise = this.hydrate()
  }

  /** Resolves once the metadata of the current account are in memory. */
  async whenReady(): Promise<void> {
    let latest: Promise<void>
    do {
      latest = this.readyPromise
      await latest
    } while (latest !== this.readyPromise)
  }

  setEnv(env: string): void {
    if (env === this.env) return
    this.env = env
    this.readyPromise = this.hydrate()
  }

  setAccount(accountId: string | null): void {
    if (accountId === this.accountId) return
    this.accountId = accountId
    this.readyPromise = this.hydrate()
  }

  /** The account takes over the notes of an earlier build, and so what was known about them. */
  adoptLegacyMetadata(accountId: string): void {
    this.accountId = accountId
    this.readyPromise = this.hydrate({ adoptLeftovers: true })
  }

  getSyncSeq(vaultId: string): number {
    return this.vault(vaultId).syncSeq
  }

  setSyncSeq(vaultId: string, syncSeq: number): void {
    this.vault(vaultId).syncSeq = syncSeq
    this.save()
  }

  getFileState(vaultId: string, path: string): SyncFileState | undefined {
    return this.vault(vaultId).files[path]
  }

  /** By path; the live record, not a copy. */
  getAllFiles(vaultId: string): Readonly<Record<string, SyncFileState>> {
    return this.vault(vaultId).files
  }

  /** Replaces the whole entry: marks that are not given are gone. */
  updateFileState(
    vaultId: string,
    path: string,
    state: LocalContent & Partial<SyncFileState>,
  ): void {
    const { remoteMissing = false, blobVerified = false } = state
    this.vault(vaultId).files[path] = {
      versionId: '',
      deleted: false,
      ...state,
      remoteMissing,
      remoteMissingAt: remoteMissing ? (state.remoteMissingAt ?? this.clock.now()) : undefined,
      blobVerified: blobVerified && !remoteMissing,
    }
    this.save()
  }

  removeFileState(vaultId: string, path: string): void {
    delete this.vault(vaultId).files[path]
    this.save()
  }

  markFileDeleted(
    vaultId: string,
    path: string,
    versionId?: string,
    { pendingRemoteDelete = false } = {},
  ): void {
    const { files } = this.vault(vaultId)
    const known = files[path] ?? newEntry()
    const isReplaced = versionId && known.versionId && versionId !== known.versionId
    files[path] = {
      ...known,
      versionId: versionId ?? known.versionId,
      earlierVersions: earlierVersionsOf(known, isReplaced ? [known.versionId] : []),
      deleted: true,
      pendingRemoteDelete: pendingRemoteDelete || undefined,
    }
    this.save()
  }

  /** The server has lost what it held of a file that is still here. */
  markRemoteMissing(vaultId: string, path: string, versionId: string, content: LocalContent): void {
    this.updateFileState(vaultId, path, { ...content, versionId, remoteMissing: true })
  }

  /** The server has lost a file that is not here either. */
  markRemoteGhost(vaultId: string, path: string, versionId: string): void {
    this.markRemoteMissing(vaultId, path, versionId, NO_CONTENT)
  }

  /** Local file and server version are the same from now on. */
  recordSynced(
    vaultId: string,
    path: string,
    { hash, size, mtimeMs }: LocalContent,
    { versionId, syncSeq }: SyncedVersion,
  ): void {
    const known = this.getFileState(vaultId, path)
    let { earlierVersions } = known ?? {}
    if (known?.versionId !== versionId) {
      const before = [known?.versionId ?? '', ...this.begunUploads.at(path)]
      const replaced = before.filter((id) => id && id !== versionId)
      earlierVersions = earlierVersionsOf(known ?? {}, replaced)
      if (!this.isOwnVersion(path, versionId)) this.unsavedArrivals.set(path, versionId)
      // The server refuses what was begun before.
      this.begunUploads.settle(path)
    }
    this.updateFileState(vaultId, path, {
      hash,
      size,
      mtimeMs,
      versionId,
      blobVerified: true,
      syncSeq: syncSeq ?? (known?.versionId === versionId ? known.syncSeq : undefined),
      earlierVersions,
    })
  }

  /** Resolves when it is on the disk: only then may the server hear that the upload is complete. */
  recordBegunUpload(path: string, versionId: string): Promise<void> {
    return this.begunUploads.add(path, versionId)
  }

  /** Whether this version is from here, although no answer may ever have confirmed it. */
  isOwnVersion(path: string, versionId: string | undefined): boolean {
    return versionId !== undefined && this.begunUploads.at(path).includes(versionId)
  }

  /** The next cycle uploads the local file again or, when it is gone by then, deletes the server's. */
  markForReupload(vaultId: string, path: string): void {
    this.change(vaultId, path, {
      deleted: true,
      pendingRemoteDelete: true,
      remoteMissing: false,
      remoteMissingAt: undefined,
    })
  }

  /** Whether it has to be found out which account's server the versions are from. */
  isOriginOpen(vaultId: string): boolean {
    return this.vault(vaultId).isOriginOpen === true
  }

  confirmOrigin(vaultId: string): void {
    this.vault(vaultId).isOriginOpen = undefined
    this.save()
  }

  getOrigin(vaultId: string): string | undefined {
    return this.vault(vaultId).origin
  }

  getHeard(vaultId: string): Readonly<Record<string, number>> | undefined {
    return this.vault(vaultId).heard
  }

  /** Saved with whatever came with it. */
  recordHeard(vaultId: string, origin: string, syncSeq: number): void {
    const vault = this.vault(vaultId)
    vault.heard = { ...vault.heard, [origin]: Math.max(vault.heard?.[origin] ?? 0, syncSeq) }
  }

  /** Until all that this run of the server had is carried out, the first one that was met counts. */
  recordFirstOrigin(vaultId: string, origin: string | undefined): void {
    const vault = this.vault(vaultId)
    if (!origin || vault.origin) return
    vault.origin = origin
    this.save()
  }

  isServerSetBack(vaultId: string): boolean {
    return this.vault(vaultId).isServerSetBack === true
  }

  /**
   * The server's older state has to be brought up to date, however many cycles that takes. It counts
   * its changes anew from `syncSeq` on: higher numbers say nothing any more.
   */
  recordServerSetBack(vaultId: string, syncSeq: number): void {
    const vault = this.vault(vaultId)
    vault.isServerSetBack = true
    for (const file of Object.values(vault.files)) {
      if ((file.syncSeq ?? 0) > syncSeq) file.syncSeq = undefined
    }
    this.save()
  }

  /** All that the server had up to there is carried out here. */
  recordCaughtUp(vaultId: string, syncSeq: number, origin: string | undefined): void {
    const vault = this.vault(vaultId)
    const isNews =
      vault.syncSeq !== syncSeq || vault.origin !== origin || vault.isServerSetBack === true
    if (!isNews) return
    Object.assign(vault, { syncSeq, origin, isServerSetBack: undefined })
    // What earlier runs had told is settled with the rest.
    const heard = origin && vault.heard?.[origin]
    vault.heard = heard ? { [origin]: heard } : undefined
    this.save()
  }

  getPrivateFailure(vaultId: string): PrivateSyncFailure | undefined {
    return this.vault(vaultId).privateFailure
  }

  setPrivateFailure(vaultId: string, failure: PrivateSyncFailure | undefined): void {
    this.vault(vaultId).privateFailure = failure
    this.save()
  }

  resetVault(vaultId: string): void {
    this.db.vaults[vaultId] = newVaultMetadata()
    this.save()
  }

  /** One write serves all changes made before it begins. */
  save(): void {
    const { db, filePath } = this
    if (!filePath || this.awaitingWrite === db) return
    this.awaitingWrite = db
    void this.write(filePath, db)
  }

  /** Nothing more arrives for now: what has is saved soon. */
  endCycle(): void {
    this.pace.complete()
  }

  /** Resolves once all changes up to now are on the disk. */
  whenSaved(): Promise<void> {
    return this.pace.hurry(this.writeQueue)
  }

  /**
   * Comes before the user's first change of a note that has just arrived. If the app is killed after
   * it, the next start has to know on which version the change builds: otherwise it would be in
   * conflict with that version.
   */
  async whenArrivalSaved(place: string): Promise<void> {
    const hasArrived = [...this.unsavedArrivals.keys()].some((path) =>
      isWithinVaultPath(path, place),
    )
    if (hasArrived) await this.whenSaved()
  }

  /** Writes land in the order of asking. Resolves to whether this one did. */
  private write(filePath: string, db: SyncMetadataDocument): Promise<boolean> {
    const writeNewest = async () => {
      if (this.awaitingWrite === db) this.awaitingWrite = undefined
      const forgetSettled = this.begunUploads.forgetSettled()
      const { unsavedArrivals } = this
      const arrived = [...unsavedArrivals]
      try {
        await writeDataTextFile(filePath, JSON.stringify(db), this.files)
        this.saveError = undefined
        forgetSettled()
        for (const [path, versionId] of arrived) {
          if (unsavedArrivals.get(path) === versionId) unsavedArrivals.delete(path)
        }
        return true
      } catch (error) {
        console.warn('[sync-metadata] save failed:', error)
        this.saveError = error
        return false
      }
    }
    const written = this.writeQueue.then(() => this.pace.write(writeNewest))
    this.writeQueue = written.then(() => undefined)
    return written
  }

  /** Reads the metadata of the current account; a later call makes this one void. */
  private async hydrate({ adoptLeftovers = false } = {}): Promise<void> {
    const generation = ++this.hydrateGeneration
    const isStale = () => generation !== this.hydrateGeneration
    const { accountId, env } = this
    const about = { accountId, env, adoptLeftovers, generation }
    console.info('[sync-metadata:migrate] hydrate begin', about)
    this.db = { vaults: {} }
    this.filePath = undefined
    const begunUploads = this.openBegunUploads()
    this.begunUploads = begunUploads
    this.unsavedArrivals = new Map()

    await this.whenSaved()
    const sources = await readMetadataSources({ accountId, env, adoptLeftovers }, this.files)
    await begunUploads.read()
    if (isStale()) {
      console.warn('[sync-metadata:migrate] hydrate aborted (stale generation)', about)
      return
    }
    const document = parseMetadataDocument(sources.merged)
    this.filePath = sources.filePath
    if (!document) {
      if (sources.merged === null) {
        console.info('[sync-metadata:migrate] hydrate empty (no sources)', about)
      } else {
        console.warn('[sync-metadata:migrate] ignoring corrupt metadata payload', about)
      }
      return
    }
    this.db = document
    if (adoptLeftovers) {
      for (const vault of Object.values(document.vaults)) {
        Object.assign(vault, { syncSeq: 0, isOriginOpen: true })
      }
    }
    const isNews = adoptLeftovers || sources.merged !== sources.current
    const isSafe = !isNews || (await this.write(sources.filePath, document))
    if (isStale()) {
      console.warn('[sync-metadata:migrate] write done but generation stale; skip LS cleanup')
      return
    }
    if (isSafe) await sources.removeLegacy()
    console.info('[sync-metadata:migrate] hydrate ok', about)
  }

  private openBegunUploads(): BegunUploads {
    return new BegunUploads(begunUploadsFilePath(this.accountId, this.env), this.files)
  }

  private vault(vaultId: string): VaultSyncMetadata {
    this.db.vaults[vaultId] ??= newVaultMetadata()
    return this.db.vaults[vaultId]
  }

  private change(vaultId: string, path: string, changes: Partial<SyncFileState>): void {
    const { files } = this.vault(vaultId)
    if (files[path]) files[path] = { ...files[path], ...changes }
    this.save()
  }
}

function newEntry(): SyncFileState {
  return {
    ...NO_CONTENT,
    versionId: '',
    deleted: false,
    remoteMissing: false,
    blobVerified: false,
  }
}
