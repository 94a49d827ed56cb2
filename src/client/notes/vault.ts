import type { ToolExecution } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import type { VaultClaimState } from '@/vault/accounts/vault-account-manager'
import { VaultClaimPendingError, VaultLoginRequiredError } from '@/vault/accounts/vault-errors'
import {
  builtinVaultFolderFileError,
  isBuiltinVaultRootPath,
} from '@/vault/files/builtin-vault-folders'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import type { SyncManager } from '@/vault/sync/manager'
import type { Account } from '../account/account'

type Change = (...args: unknown[]) => Promise<unknown>

/**
 * The notes of the signed-in account: their files, their sync, and when they may be changed. Many
 * changes take several steps, and the vault must not become another account's between two of them.
 */
export class Vault {
  private claimState: VaultClaimState = {
    signedIn: false,
    accountId: null,
    vaultPath: '',
    pendingClaim: null,
  }
  private readonly claimListeners = new Listeners<VaultClaimState>()
  private readonly running = new Set<Promise<unknown>>()
  private ready: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly account: Pick<Account, 'state'>,
    readonly sync: SyncManager,
  ) {}

  get files(): VaultFileSystem {
    return this.sync.vaultFS
  }

  /**
   * Brings the notes that an agent in the cloud has changed. Users go there and write on: with the old text,
   * their words would become a conflict copy.
   */
  syncAfter(tools: readonly Pick<ToolExecution, 'toolName'>[]): void {
    const isChange = ({ toolName }: Pick<ToolExecution, 'toolName'>) =>
      /^vault\.(?:write|edit|restore)$/.test(toolName)
    if (tools.some(isChange)) this.sync.syncNow()
  }

  /** What becomes of notes from the time before accounts. */
  get claim(): VaultClaimState {
    return this.claimState
  }

  recordClaim(claim: VaultClaimState): void {
    this.claimState = claim
  }

  tellClaim(): void {
    this.claimListeners.notifyEach(this.claimState, (error) =>
      console.error('[vault] A listener failed while the account changed:', error),
    )
  }

  readonly onClaimChange = this.claimListeners.add

  /**
   * Comes before every change to the vault. The notes from before accounts are offered only as long
   * as the account has none of its own: a note written now would put them out of reach.
   */
  assertClaimSettled(): void {
    if (this.claimState.pendingClaim) throw new VaultClaimPendingError()
  }

  /** Throws unless somebody is signed in and has settled what becomes of older notes. */
  assertReady(): void {
    if (!this.account.state.user) throw new VaultLoginRequiredError()
    this.assertClaimSettled()
  }

  /** The same members, each call of which waits for the vault and then runs to its end in it. */
  changing<Members extends object>(members: Members): Members {
    const changing = Object.entries<Change>(members as Record<string, Change>).map(
      ([name, change]) => [name, (...args: unknown[]) => this.run(() => change(...args))],
    )
    return Object.fromEntries(changing)
  }

  /**
   * A note written sooner would make the vault look used: old notes would not be offered any more,
   * and those missing from an emptied vault would seem to be deleted by the user.
   */
  beginChangesAfter(ready: Promise<unknown>): void {
    this.ready = ready.catch(() => undefined)
  }

  async changesEnded(): Promise<void> {
    while (this.running.size) await Promise.allSettled(this.running)
  }

  private async whenReady(): Promise<void> {
    let latest: Promise<unknown>
    do {
      latest = this.ready
      await latest
    } while (latest !== this.ready)
  }

  private run(change: () => Promise<unknown>): Promise<unknown> {
    const running = this.whenReady().then(change)
    const end = () => this.running.delete(running)
    this.running.add(running)
    running.then(end, end)
    return running
  }
}

/** Comes before anything gets a new path. */
export function assertPathAllowed(path: string): void {
  if (isBuiltinVaultRootPath(path)) throw new Error(builtinVaultFolderFileError(path))
}

export const PATH_TAKEN = 'A file or folder with the same name already exists in the destination.'
