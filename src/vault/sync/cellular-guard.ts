import type { NetworkState, Unsubscribe } from '@/platform/host'
import { CellularSyncPausedError } from '../wire/errors'
import type { SyncHost } from '../wire/host'

const isCellular = ({ connected, connectionType }: NetworkState) =>
  connected && connectionType === 'cellular'

/** Keeps the sync off cellular data, unless the user allows it. Only phones know the difference. */
export class CellularGuard {
  private allowed = false
  private abortForCellular = false
  private stopWatching: Unsubscribe | undefined

  constructor(private readonly host: Pick<SyncHost, 'network'>) {}

  /** A running cycle pauses at its next file when that is no longer allowed. */
  async setAllowed(allowed: boolean): Promise<void> {
    const wasAllowed = this.allowed
    this.allowed = allowed
    if (wasAllowed && !allowed && (await this.shouldDeferForCellular()))
      this.abortForCellular = true
  }

  private async shouldDeferForCellular(): Promise<boolean> {
    if (this.allowed) return false
    const isOnCellular = await this.host.network.state().then(isCellular, () => false)
    return isOnCellular && !this.allowed
  }

  async ensureCellularTransferAllowed(): Promise<void> {
    if (this.allowed) this.abortForCellular = false
    else if (this.abortForCellular || (await this.shouldDeferForCellular())) {
      this.abortForCellular = true
      throw new CellularSyncPausedError()
    }
  }

  /** Says whether a cycle may begin; what stopped the last one no longer counts. */
  async canBegin(): Promise<boolean> {
    this.abortForCellular = false
    return !(await this.shouldDeferForCellular())
  }

  /** `onChange` hears of every change of the connection, which may end a pause. */
  watch(onChange: () => void): void {
    this.stopWatching ??= this.host.network.onChange((state) => {
      if (!this.allowed && isCellular(state)) this.abortForCellular = true
      onChange()
    })
  }

  stop(): void {
    this.stopWatching?.()
    this.stopWatching = undefined
  }
}
