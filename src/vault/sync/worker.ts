import type { AuthFailure } from '@/api/http/http-result'
import { errorText } from '@/foundation/async/error-text'
import { takeTurns } from '@/foundation/async/take-turns'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { FullPullMemory } from '../cycle/full-pull-memory'
import { isLocalFsRaceError } from '../cycle/rules/path-rules'
import type { SyncRun } from '../cycle/run'
import { type CycleResult, SyncCycle } from '../cycle/sync-cycle'
import { VainTransfers } from '../cycle/vain-transfers'
import { VaultFileSystem } from '../files/vault-file-system'
import type { WriteLock } from '../files/write-lock'
import type { SyncMetadataStore } from '../records/metadata-store'
import type { SyncStatusBoard } from '../status/board'
import type { SyncMode, SyncProblem } from '../status/facts'
import type { SyncConnection } from '../wire/connection'
import {
  CellularSyncPausedError,
  ServerStartedAgainError,
  SyncClientTooOldError,
  SyncProblemError,
} from '../wire/errors'
import type { SyncHost } from '../wire/host'
import { httpChannel } from '../wire/http-transfer'
import { fetchBy } from '../wire/line/sync-line'
import { DEFAULT_VAULT_ID } from '../wire/messages'
import { socketChannel } from '../wire/socket-transfer'
import type { CellularGuard } from './cellular-guard'
import { type ForceRestoreResult, restoreEmptyFiles } from './force-restore'
import { PrivateFailureRecord } from './private-failure'

const BLOCKED_POLICY_HOLD_MS = 30 * 60_000
/**
 * What takes long is waiting for answers. A browser sends six requests at a time: one is left for
 * the chats.
 */
const DOWNLOADS_ON_THE_LINE = 5
/** Several are on their way at once. */
const MAX_BYTES_IN_MEMORY = 1024 * 1024

interface SyncTools {
  host: SyncHost
  vaultFS: VaultFileSystem
  lock: WriteLock
  metadata: SyncMetadataStore
  board: SyncStatusBoard
  cellular: CellularGuard
  onAuthFailure(failure: AuthFailure): void
}

/** What the user and the account want at the moment. */
interface SyncOrders {
  mode: SyncMode
  connection: SyncConnection | undefined
  priorityPath: string | undefined
  maxFileBytes: number
}

/** Runs cycles and restores, one at a time, and reports how each of them went. */
export class SyncWorker {
  private work: { abort: AbortController; ended: Promise<unknown> } | undefined
  /** Somebody asked for a cycle while one was running. */
  private manualSyncPending = false
  private hadFileRace = false
  private fullPulls = new FullPullMemory()
  private readonly vainTransfers = new VainTransfers()
  private readonly privateFailure: PrivateFailureRecord

  constructor(
    private readonly tools: SyncTools,
    private readonly orders: () => SyncOrders,
  ) {
    this.privateFailure = new PrivateFailureRecord(tools.metadata, tools.host)
  }

  get isBusy(): boolean {
    return this.work !== undefined
  }

  /** The next cycle begins even where an automatic one would wait. */
  requestManualCycle(): void {
    this.manualSyncPending = true
  }

  /** Does nothing while something runs. Failures go to the status, never to the caller. */
  async performSyncCycle(): Promise<void> {
    if (this.orders().mode === 'none' || this.isBusy) return
    const isManual = this.manualSyncPending
    this.manualSyncPending = false
    await this.workAlone((signal) => this.runCycle(isManual, signal))
  }

  async forceRestoreFromRemote(): Promise<ForceRestoreResult> {
    const { mode, connection } = this.orders()
    if (mode === 'none') throw new Error('Sync is disabled — enable vault sync first.')
    if (this.isBusy) throw new Error('Sync is already in progress. Try again in a moment.')
    if (!connection) throw new Error('Not authenticated — missing sync credentials.')
    return this.workAlone((signal) => this.restore(this.openRun(connection, signal)))
  }

  /** Ends what runs at its next step, and resolves when it has ended. */
  async abort(): Promise<void> {
    this.work?.abort.abort()
    await this.work?.ended.catch(() => undefined)
  }

  /** For the next account: nothing of what was found out about the last one counts. */
  forget(): void {
    this.manualSyncPending = false
    this.fullPulls = new FullPullMemory()
    this.vainTransfers.forget()
  }

  forgetPrivateFailure(): void {
    this.privateFailure.clear()
    const { board } = this.tools
    if (board.getStatus().privateFailure) board.updateStatus({ privateFailure: false })
  }

  private async workAlone<Result>(task: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const abort = new AbortController()
    const ended = Promise.resolve().then(() => task(abort.signal))
    this.work = { abort, ended }
    try {
      return await ended
    } finally {
      this.work = undefined
      // Aborted work is only repeated when somebody has turned the sync on again.
      if (this.manualSyncPending || abort.signal.aborted) void this.performSyncCycle()
    }
  }

  private async runCycle(isManual: boolean, signal: AbortSignal): Promise<void> {
    const { host, board } = this.tools
    const connection = await this.passGates(isManual, signal)
    if (!connection) return
    const startedAt = host.now()
    board.stats.totalSyncCycles += 1
    board.updateStatus({ state: 'syncing', lastError: '', activity: undefined })
    try {
      const run = this.openRun(connection, signal)
      const { fullPulls, vainTransfers } = this
      if (isManual) vainTransfers.forget()
      const cycle = new SyncCycle(run, fullPulls, vainTransfers, () => this.orders().priorityPath)
      this.reportResult(await cycle.perform())
    } catch (error) {
      this.reportEscape(error, signal)
    }
    this.tools.metadata.endCycle()
    board.stats.lastSyncDurationMs = host.now() - startedAt
  }

  /** Undefined when no cycle may begin now. */
  private async passGates(
    isManual: boolean,
    signal: AbortSignal,
  ): Promise<SyncConnection | undefined> {
    const { board, metadata, cellular, onAuthFailure } = this.tools
    const blockedForMs = board.blockedForMs() ?? Number.POSITIVE_INFINITY
    if (!isManual && blockedForMs < BLOCKED_POLICY_HOLD_MS) return undefined
    await metadata.whenReady()
    // The same answer every few seconds is no news.
    const shown = board.getStatus()
    if (!(await cellular.canBegin())) {
      if (shown.state !== 'paused_cellular') {
        board.updateStatus({ state: 'paused_cellular', lastError: '', activity: undefined })
      }
      return undefined
    }
    const { mode, connection } = this.orders()
    if (signal.aborted || mode === 'none') return undefined
    if (mode === 'private') {
      if (this.privateFailure.holdsBack(isManual)) {
        if (shown.state !== 'error' || !shown.privateFailure) {
          board.updateStatus({ state: 'error', privateFailure: true })
        }
        return undefined
      }
      this.privateFailure.recordAttempt()
    }
    if (!connection) {
      const message = 'Authentication expired. Please login again.'
      const lastError = 'No accessToken configured.'
      board.updateStatus({ state: 'error', lastError, problem: undefined })
      onAuthFailure({ code: 'AUTH_MISSING', message })
    }
    return connection
  }

  private openRun(connection: SyncConnection, signal: AbortSignal): SyncRun {
    const { mode, maxFileBytes } = this.orders()
    const { host, vaultFS } = this.tools
    const memory = { files: createMemoryFiles(), transfer: null, fetch: fetchBy(host.line.send) }
    const memoryFS = new VaultFileSystem('prod', 'vault', memory)
    let origin: string | undefined
    return {
      ask: async (op, fields, bringUpTo) => {
        const reply = await connection.syncPost(op, fields, signal, bringUpTo)
        origin ??= reply.origin
        if (reply.origin && reply.origin !== origin) throw new ServerStartedAgainError()
        if (reply.origin && reply.syncSeq !== undefined) {
          this.tools.metadata.recordHeard(DEFAULT_VAULT_ID, reply.origin, reply.syncSeq)
        }
        return reply
      },
      stagingFor: (size) =>
        // Elsewhere a note that is written can be cut short, so that it is moved there whole.
        host.files.writeOver && size !== undefined && size <= MAX_BYTES_IN_MEMORY
          ? memoryFS
          : vaultFS,
      ...this.tools,
      connection,
      channel: mode === 'private' ? socketChannel : httpChannel,
      maxFileBytes,
      inTurn: takeTurns(DOWNLOADS_ON_THE_LINE),
      ensureCellularTransferAllowed: () => this.tools.cellular.ensureCellularTransferAllowed(),
      signal,
    }
  }

  private reportResult({ failure, problem }: CycleResult): void {
    const { board, host } = this.tools
    this.hadFileRace = false
    board.activity.clear()
    if (failure) {
      this.reportFailure(failure, problem)
      return
    }
    this.forgetPrivateFailure()
    const lastSyncAt = new Date(host.now()).toISOString()
    board.updateStatus({ state: 'idle', lastError: '', lastSyncAt, problem })
  }

  /** The cycle did not come to its end. */
  private reportEscape(error: unknown, signal: AbortSignal): void {
    const { board } = this.tools
    board.activity.clear()
    if (signal.aborted) {
      board.updateStatus({ state: 'idle' })
    } else if (error instanceof CellularSyncPausedError) {
      console.info('[sync] cycle paused on cellular; remaining transfers deferred')
      board.updateStatus({ state: 'paused_cellular', lastError: '' })
    } else if (error instanceof SyncClientTooOldError) {
      board.updateStatus({ state: 'error', lastError: error.message, problem: undefined })
    } else if (error instanceof ServerStartedAgainError) {
      this.manualSyncPending = true
      board.updateStatus({ state: 'idle', lastError: '' })
    } else if (isLocalFsRaceError(error) && !this.hadFileRace) {
      // The next look at the vault is likely to go well; a second failure is more than a race.
      console.warn('[sync] local fs race; retrying soon', error)
      this.hadFileRace = true
      this.manualSyncPending = true
      board.updateStatus({ state: 'idle', lastError: '' })
    } else {
      console.error('[sync] cycle failed', error)
      this.hadFileRace = false
      const problem = error instanceof SyncProblemError ? { kind: error.kind } : undefined
      this.reportFailure(errorText(error), problem)
    }
  }

  private reportFailure(lastError: string, problem?: SyncProblem): void {
    const isPrivate = this.orders().mode === 'private'
    if (isPrivate) this.privateFailure.recordFailure()
    const { board } = this.tools
    board.updateStatus({ state: 'error', lastError, problem, privateFailure: isPrivate })
  }

  private async restore(run: SyncRun): Promise<ForceRestoreResult> {
    const { board, host } = this.tools
    board.updateStatus({ state: 'syncing', lastError: '', problem: undefined })
    try {
      const result = await restoreEmptyFiles(run)
      const { restored, failed } = result
      board.updateStatus({
        state: failed && !restored ? 'error' : 'idle',
        lastError: failed ? `Force restore: ${restored} ok, ${failed} failed` : '',
        lastSyncAt: new Date(host.now()).toISOString(),
      })
      return result
    } catch (error) {
      board.updateStatus({ state: 'idle' })
      throw error
    } finally {
      board.activity.clear()
    }
  }
}
