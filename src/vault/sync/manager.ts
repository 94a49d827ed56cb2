import type { AuthFailure } from '@/api/http/http-result'
import { Listeners, type Unsubscribe } from '@/foundation/state/listeners'
import type { VaultSyncSettings } from '../accounts/vault-account-records'
import { DEFAULT_MAX_SYNC_FILE_SIZE_BYTES } from '../cycle/rules/content-rules'
import { changeInVault, type FileChange } from '../files/file-changes'
import { VaultFileSystem } from '../files/vault-file-system'
import { normalizeVaultPath } from '../files/vault-paths'
import { WriteLock } from '../files/write-lock'
import { SyncMetadataStore } from '../records/metadata-store'
import { SyncStatusBoard } from '../status/board'
import type { SyncMode, SyncStatus } from '../status/facts'
import type { StorageUsage } from '../status/storage-usage'
import { SyncConnection, type SyncCredentials } from '../wire/connection'
import { currentSyncHost, type SyncHost } from '../wire/host'
import { DEFAULT_VAULT_ID } from '../wire/messages'
import { CellularGuard } from './cellular-guard'
import type { ForceRestoreResult } from './force-restore'
import { recordChoice, recordRemoval, recordRename } from './local-changes'
import { SyncSchedule } from './schedule'
import { SyncWorker } from './worker'

const SIGN_IN_REQUIRED = 'Sign in required to sync.'

/**
 * Keeps the notes of this device and those on the server the same. One object serves the whole
 * life of the app: `configure` and `updateSettings` bind it to an account, `stop` ends that.
 */
export class SyncManager {
  readonly vaultFS: VaultFileSystem
  readonly metadata: SyncMetadataStore
  private readonly fileListeners = new Listeners<FileChange>()
  private readonly board: SyncStatusBoard
  private readonly cellular: CellularGuard
  private readonly schedule: SyncSchedule
  private readonly worker: SyncWorker

  private connection: SyncConnection | undefined
  /** Undefined until those of the account are known. */
  private settings: VaultSyncSettings | undefined
  private priorityPath: string | undefined
  private maxSyncFileBytes = DEFAULT_MAX_SYNC_FILE_SIZE_BYTES
  private knownUsage = ''
  private authFailureHandler: (failure: AuthFailure) => void = () => undefined
  private resourceUsageListener: (usage: { storage: StorageUsage }) => void = () => undefined

  constructor(
    private env = 'dev',
    private readonly host: SyncHost = currentSyncHost(),
  ) {
    const inVault = (change: FileChange) => changeInVault(change, this.vaultFS.getRootDir())
    const lock = new WriteLock(
      host.files,
      (change) => {
        const seen = inVault(change)
        if (seen) this.tellFilesChanged(seen)
      },
      async (path) => {
        const edit = inVault({ type: 'written', path })
        if (edit) await this.metadata.whenArrivalSaved(edit.path)
      },
    )
    this.vaultFS = new VaultFileSystem(env, 'vault', { ...host, files: lock.files })
    // Mostly it is saved before the first words are.
    this.vaultFS.unsavedTexts.onHold((path) => void this.metadata.whenArrivalSaved(path))
    this.metadata = new SyncMetadataStore(env, host.files, host)
    this.board = new SyncStatusBoard(host)
    this.cellular = new CellularGuard(host)
    const { vaultFS, metadata, board, cellular } = this
    const onAuthFailure = (failure: AuthFailure) => this.authFailureHandler(failure)
    this.worker = new SyncWorker(
      { host, vaultFS, lock, metadata, board, cellular, onAuthFailure },
      () => ({
        mode: this.mode,
        connection: this.connection,
        priorityPath: this.priorityPath,
        maxFileBytes: this.maxSyncFileBytes,
      }),
    )
    this.schedule = new SyncSchedule(host, {
      isActive: () => this.priorityPath !== undefined,
      startCycle: () => void this.performSyncCycle(),
    })
  }

  /** Hears of every change of the notes, whoever makes it: the user, an agent or the sync. */
  readonly onFilesChanged = this.fileListeners.add

  private tellFilesChanged(change: FileChange): void {
    this.fileListeners.notifyEach(change, (error) =>
      console.error('[vault] A listener failed after a change of files:', error),
    )
  }

  /** The vault is another one, as after a change of account. */
  tellVaultReplaced(): void {
    this.tellFilesChanged({ type: 'written', path: '' })
  }

  private get mode(): SyncMode {
    if (!this.settings?.syncEnabled) return 'none'
    return this.settings.privateSyncEnabled ? 'private' : 'normal'
  }

  setAuthFailureHandler(handler: (failure: AuthFailure) => void): void {
    this.authFailureHandler = handler
  }

  setResourceUsageListener(listener: (usage: { storage: StorageUsage }) => void): void {
    this.resourceUsageListener = listener
  }

  setMaxSyncFileBytes(bytes: number): void {
    if (Number.isFinite(bytes) && bytes > 0) this.maxSyncFileBytes = Math.floor(bytes)
  }

  configure(credentials: SyncCredentials): void {
    const { accessToken, env } = credentials
    const isSame = this.connection?.accessToken === accessToken && env === this.env
    if (env !== this.env) {
      this.env = env
      this.vaultFS.setEnv(env)
      this.metadata.setEnv(env)
    }
    this.connection = accessToken
      ? new SyncConnection(this.host, accessToken, credentials, {
          onPolicy: (policy) => this.board.applySyncPolicy(policy),
          onAuthFailure: (failure) => this.authFailureHandler(failure),
          onStorage: (storage) => this.applySyncResourceUsage(storage),
        })
      : undefined
    if (!isSame) void this.performSyncCycle()
  }

  private applySyncResourceUsage(storage: StorageUsage): void {
    if (storage.maxSyncFileBytes) this.setMaxSyncFileBytes(storage.maxSyncFileBytes)
    const usage = JSON.stringify(storage)
    if (usage === this.knownUsage) return
    this.knownUsage = usage
    this.resourceUsageListener({ storage })
  }

  updateSettings(settings: VaultSyncSettings): void {
    const wasOff = this.settings?.syncEnabled === false
    const oldMode = this.mode
    this.settings = settings
    void this.cellular.setAllowed(settings.allowCellularSync === true)
    if (this.mode !== oldMode) {
      // What is to travel encrypted from now on must not go on in the open.
      void this.worker.abort()
      this.board.updateStatus({ mode: this.mode })
    }
    if (this.mode === 'none') this.rest()
    else if (!this.connection) this.reportSignInRequired()
    else {
      if (wasOff) this.worker.forgetPrivateFailure()
      this.start()
    }
  }

  private reportSignInRequired(): void {
    this.rest()
    const lastError = SIGN_IN_REQUIRED
    const nothing = { activity: undefined, problem: undefined }
    this.board.updateStatus({ state: 'error', lastError, ...nothing })
  }

  start(): void {
    this.schedule.restart()
    // Only a phone tells which connection it uses.
    if (this.host.http) this.cellular.watch(() => void this.performSyncCycle())
    void this.performSyncCycle()
  }

  private rest(): void {
    this.schedule.stop()
    this.cellular.stop()
    if (this.getStatus().state !== 'idle') {
      this.board.updateStatus({ state: 'idle', activity: undefined })
    }
  }

  /** Ends all work for the account. Afterwards its notes and its token are no longer touched. */
  async stop(): Promise<void> {
    this.settings = undefined
    this.connection = undefined
    this.priorityPath = undefined
    this.knownUsage = ''
    this.worker.forget()
    this.rest()
    await this.worker.abort()
    // Another account may have come in the meantime.
    if (!this.connection) this.board.reset()
  }

  performSyncCycle(): Promise<void> {
    return this.worker.performSyncCycle()
  }

  /** Fetches the text of every note that is empty here but not on the server. */
  forceRestoreFromRemote(): Promise<ForceRestoreResult> {
    return this.worker.forceRestoreFromRemote()
  }

  /** The user asks for a cycle. */
  syncNow(): void {
    if (this.mode === 'none') return
    if (!this.connection) {
      this.reportSignInRequired()
      return
    }
    this.worker.requestManualCycle()
    if (!this.worker.isBusy) this.schedule.now()
  }

  /** A note was written. */
  triggerSync(): void {
    if (this.mode !== 'none' && this.connection) this.schedule.afterEdit()
  }

  syncNowAfterLocalDelete(): void {
    this.schedule.forgetEdits()
    this.syncNow()
  }

  /** What the user looks at, or nothing: it comes first, and cycles follow one another quickly. */
  setPriorityPath(path: string | null | undefined): void {
    const priorityPath = path || undefined
    if (priorityPath === this.priorityPath) return
    this.priorityPath = priorityPath
    if (this.mode === 'none') return
    this.schedule.restart()
    if (priorityPath) void this.performSyncCycle()
  }

  /** To be called after the files are gone. */
  noteLocalPathRemoved(path: string, isFolder: boolean): void {
    const removed = normalizeVaultPath(path)
    if (removed) recordRemoval(this.metadata, removed, isFolder)
  }

  noteLocalPathRenamed(oldPath: string, newPath: string): void {
    const [from, to] = [normalizeVaultPath(oldPath), normalizeVaultPath(newPath)]
    if (!from || !to || from === to) return
    recordRename(this.metadata, from, to)
    this.priorityPath = to
  }

  /** The next upload of the path replaces the server's text, which the user has turned down. */
  markReplaceCanonical(path: string, versionId?: string): void {
    const chosen = normalizeVaultPath(path)
    if (!chosen) return
    recordChoice(this.metadata, chosen, versionId)
    this.priorityPath = chosen
  }

  markFileForReupload(path: string): void {
    const file = normalizeVaultPath(path)
    if (!file) return
    this.metadata.markForReupload(DEFAULT_VAULT_ID, file)
    this.priorityPath = file
    this.syncNow()
  }

  /** A note changed while the user was writing in it; the copy has what came from elsewhere. */
  noteConflict(path: string, conflictPath: string): void {
    this.board.noteConflict(path, conflictPath, 'changed_while_writing')
  }

  getStatus(): SyncStatus {
    return this.board.getStatus()
  }

  onStatusChanged(listener: (status: SyncStatus) => void): Unsubscribe {
    return this.board.onStatusChanged(listener)
  }
}
