import { errorText } from '@/foundation/async/error-text'
import { MissingPathError } from '@/platform/files/files'
import type { SyncProblem } from '../status/facts'
import {
  CellularSyncPausedError,
  ConflictRestoreError,
  LocalFileChangedError,
  ServerStartedAgainError,
  SyncClientTooOldError,
  SyncProblemError,
} from '../wire/errors'
import { DEFAULT_VAULT_ID } from '../wire/messages'
import type { FullPullMemory } from './full-pull-memory'
import { pairMoves, planSyncCycle, type StepOf, type SyncStep, stepsOfKind } from './plan'
import { learnRemoteChanges, pathsWithoutMetadata, type RemoteKnowledge } from './remote-knowledge'
import {
  countCachedLiveSyncFiles,
  shouldResetStaleMetadataForEmptyLocalVault,
} from './rules/cursor-rules'
import { prioritizeByPath } from './rules/path-rules'
import type { SyncRun } from './run'
import { hasNotes, scanVault, type VaultScan } from './scan'
import {
  deleteLocalStep,
  deleteRemoteStep,
  downloadStep,
  recordDeletions,
  recordSynced,
  uploadStep,
  verifyStep,
} from './steps'
import type { VainTransfers } from './vain-transfers'

export interface CycleResult {
  /** The last failure; the other files were synced all the same. */
  failure?: string
  /** What the user can do something about. */
  problem?: SyncProblem
}

const PHASE_NAMES = {
  verifying: 'Verify',
  deleting: 'Delete',
  uploading: 'Upload',
  downloading: 'Download',
} as const

type TransferPhase = keyof typeof PHASE_NAMES

/** Many wait for the disk while others arrive: it writes them together, in the time that one takes. */
const DOWNLOADS_AT_ONCE = 32

/** Reasons that concern every file. */
const ENDS_ALL = [CellularSyncPausedError, ServerStartedAgainError]

const WRITING_PHASES: readonly TransferPhase[] = ['deleting', 'uploading']

/** One two-way comparison of the notes here with those on the server, carried out to its end. */
export class SyncCycle {
  private failure: string | undefined
  private problem: SyncProblem | undefined
  /** Something changed under our hands, so that the next cycle has to see the same changes again. */
  private isPostponed = false
  private hasMissedDownload = false

  constructor(
    private readonly run: SyncRun,
    private readonly memory: FullPullMemory,
    private readonly vainTransfers: VainTransfers,
    private readonly priorityPath: () => string | undefined,
  ) {}

  async perform(): Promise<CycleResult> {
    const { run, memory } = this
    const startedAt = run.host.now()
    run.board.activity.report({ phase: 'scanning', index: 0, total: 0 }, true)
    const scan = await this.scan()

    const since = run.metadata.getSyncSeq(DEFAULT_VAULT_ID)
    const remote = await learnRemoteChanges(run, scan.local, since, memory)
    this.settleOrigin(remote)
    run.metadata.recordFirstOrigin(DEFAULT_VAULT_ID, remote.origin)
    if (remote.isServerSetBack) run.metadata.recordServerSetBack(DEFAULT_VAULT_ID, remote.cursor)
    this.isPostponed = [...scan.busy].some((path) => remote.changes.has(path))
    await this.carryOut(this.plan(scan, since, remote), remote.changes)

    if (!this.hasMissedDownload) memory.rememberAnswer()
    if (!this.failure && !this.isPostponed) {
      run.metadata.recordCaughtUp(DEFAULT_VAULT_ID, remote.cursor, remote.origin)
      memory.rememberCycle(startedAt, pathsWithoutMetadata(run, scan.local))
    }
    const { failure } = this
    return { failure, problem: failure ? this.problem : problemOfLarge(scan, run) }
  }

  /** Notes that all vanished at once were not deleted by the user: they come back. */
  private async scan(): Promise<VaultScan> {
    const { run } = this
    const scan = await scanVault(run)
    const localFileCount = scan.local.size + scan.tooLarge.size + scan.busy.size
    const cachedLiveFileCount = countCachedLiveSyncFiles(run.metadata.getAllFiles(DEFAULT_VAULT_ID))
    const counts = { localFileCount, cachedLiveFileCount }
    if (!shouldResetStaleMetadataForEmptyLocalVault(counts)) return scan
    if (await hasNotes(run)) return this.scan()
    const since = run.metadata.getSyncSeq(DEFAULT_VAULT_ID)
    console.warn(
      `[sync] Empty local vault with ${cachedLiveFileCount} cached live file(s) (seq=${since}); resetting metadata instead of deleting remote.`,
    )
    run.metadata.resetVault(DEFAULT_VAULT_ID)
    return scan
  }

  /**
   * The versions of another account's server say nothing here. Notes that have them would seem to
   * be deleted on this server, or older than what it holds under the same names.
   */
  private settleOrigin({ changes }: RemoteKnowledge): void {
    const { metadata } = this.run
    if (!metadata.isOriginOpen(DEFAULT_VAULT_ID)) return
    const isFromHere = Object.entries(metadata.getAllFiles(DEFAULT_VAULT_ID)).some(
      ([path, { versionId }]) => versionId && versionId === changes.get(path)?.versionId,
    )
    if (isFromHere) metadata.confirmOrigin(DEFAULT_VAULT_ID)
    else metadata.resetVault(DEFAULT_VAULT_ID)
  }

  private plan(
    { local, tooLarge, busy, folders }: VaultScan,
    since: number,
    remote: RemoteKnowledge,
  ): SyncStep[] {
    const { metadata, channel, maxFileBytes } = this.run
    return planSyncCycle({
      ...remote,
      isOwnVersion: (path, versionId) => metadata.isOwnVersion(path, versionId),
      local,
      leftOut: new Set([...tooLarge, ...busy]),
      folders,
      cached: metadata.getAllFiles(DEFAULT_VAULT_ID),
      hasSyncedBefore: since > 0,
      isPrivate: channel.dataProtocol === 'ws',
      maxFileBytes,
    })
  }

  private async carryOut(steps: SyncStep[], changes: RemoteKnowledge['changes']): Promise<void> {
    const { run } = this
    this.recordSettled(steps)
    await this.forEach('verifying', stepsOfKind(steps, 'verify'), (step) => verifyStep(run, step))
    const restored = await this.send(steps, changes)
    await this.forEach(
      'downloading',
      [...stepsOfKind(steps, 'download', 'delete-local'), ...restored],
      (step) => (step.kind === 'download' ? downloadStep(run, step) : deleteLocalStep(run, step)),
      DOWNLOADS_AT_ONCE,
    )
  }

  /** The steps for which nothing has to travel, and no file to change. */
  private recordSettled(steps: SyncStep[]): void {
    const { run } = this
    for (const step of stepsOfKind(steps, 'bind')) recordSynced(run, step.path, step.local, step)
    for (const { path, versionId } of stepsOfKind(steps, 'note-deletion')) {
      run.metadata.markFileDeleted(DEFAULT_VAULT_ID, path, versionId)
    }
    for (const { path, size } of stepsOfKind(steps, 'skip-large')) {
      console.info(`[sync] skip oversized remote file: ${path} (${size} > ${run.maxFileBytes})`)
    }
    for (const { path, taken } of stepsOfKind(steps, 'skip-taken')) {
      const reason = `A file and a folder can't have the same name: ${taken}`
      this.handleFailure('downloading', path, new SyncProblemError(reason, 'name_taken'))
    }
  }

  /** Deletions and texts go to the server. Gives what was deleted here and is newer there. */
  private async send(
    steps: SyncStep[],
    changes: RemoteKnowledge['changes'],
  ): Promise<StepOf<'download'>[]> {
    const { run } = this
    const [removals, uploads] = [stepsOfKind(steps, 'delete-remote'), stepsOfKind(steps, 'upload')]
    if (!run.board.allowsWrites() && removals.length + uploads.length > 0) {
      const waiting = { deletes: removals.length, uploads: uploads.length }
      console.warn('[sync] writes blocked by server policy', waiting)
    }
    const moves = pairMoves(removals, uploads, run.metadata.getAllFiles(DEFAULT_VAULT_ID))
    const moved = new Set([...moves.values()].flat())
    await recordDeletions(run, removals)

    const restored: StepOf<'download'>[] = []
    const remove = async (step: StepOf<'delete-remote'>) => {
      const newer = await deleteRemoteStep(run, step)
      if (newer) restored.push({ kind: 'download', path: step.path, ...newer })
    }
    const deleted = removals.filter((step) => !moved.has(step))
    await this.forEach('deleting', deleted, remove)
    await this.forEach('uploading', uploads, async (step) => {
      await uploadStep(run, step, changes)
      for (const removal of moves.get(step) ?? []) {
        await remove(removal).catch((error) => this.handleFailure('deleting', removal.path, error))
      }
    })
    return restored
  }

  /** Begins the steps in their order, so many at once; returns when none runs any more. */
  private async forEach<Step extends SyncStep>(
    phase: TransferPhase,
    steps: Step[],
    work: (step: Step) => Promise<void>,
    atOnce = 1,
  ): Promise<void> {
    const ordered = prioritizeByPath(steps, this.priorityPath())
    const waiting = ordered.entries()
    // What ends one row of steps, such as the user's leaving, ends the others at their next step.
    const rows = Array.from({ length: atOnce }, () =>
      this.workOff(phase, waiting, ordered.length, work),
    )
    const ended = await Promise.allSettled(rows)
    const broken = ended.find((row) => row.status === 'rejected')
    if (broken) throw broken.reason
  }

  private async workOff<Step extends SyncStep>(
    phase: TransferPhase,
    waiting: Iterable<[number, Step]>,
    total: number,
    work: (step: Step) => Promise<void>,
  ): Promise<void> {
    const { signal, board, host } = this.run
    for (const [done, step] of waiting) {
      const { path } = step
      signal.throwIfAborted()
      // Any answer may have forbidden it.
      if (WRITING_PHASES.includes(phase) && !board.allowsWrites()) return
      await this.run.ensureCellularTransferAllowed()
      const earlier = this.vainTransfers.pausing(step, host.now())
      if (earlier) {
        this.handleFailure(phase, path, earlier.error)
        continue
      }
      board.activity.report({ phase, file: path, index: done + 1, total }, done === 0)
      await work(step).catch((error) => {
        const wasInVain = this.handleFailure(phase, path, error)
        if (wasInVain) this.vainTransfers.add(step, error, host.now())
      })
    }
  }

  /**
   * One file that fails does not stop the others, unless the reason concerns them all. Says whether its
   * content may have travelled in vain.
   */
  private handleFailure(phase: TransferPhase, path: string, error: unknown): boolean {
    if (this.run.signal.aborted || ENDS_ALL.some((Kind) => error instanceof Kind)) throw error
    if (error instanceof SyncClientTooOldError) {
      if (WRITING_PHASES.includes(phase) && error.policy.level !== 'blocked') return false
      throw error
    }
    this.hasMissedDownload ||= phase === 'downloading'
    if (error instanceof LocalFileChangedError || error instanceof MissingPathError) {
      this.isPostponed = true
      return false
    }
    if (error instanceof SyncProblemError) this.problem = { kind: error.kind, file: path }
    const what = PHASE_NAMES[phase]
    const reason = errorText(error)
    this.failure =
      error instanceof ConflictRestoreError ? reason : `[${what} failed: ${path}] ${reason}`
    console.error(`[sync] ${what.toLowerCase()} error`, path, error)
    // A full account says so before anything travels.
    return !(error instanceof SyncProblemError && error.kind === 'account_full')
  }
}

function problemOfLarge(
  { tooLarge }: VaultScan,
  { maxFileBytes: limitBytes }: SyncRun,
): SyncProblem | undefined {
  const [file, ...others] = tooLarge
  return file ? { kind: 'too_large', file, others: others.length, limitBytes } : undefined
}
