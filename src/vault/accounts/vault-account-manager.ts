import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import type { VaultFileSystem } from '../files/vault-file-system'
import type { SyncMetadataStore } from '../records/metadata-store'
import { DEFAULT_VAULT_ID } from '../wire/messages'
import {
  profileRoot,
  sanitizeAccountId,
  vaultLeafName,
  workspaceLeafName,
} from './account-storage-layout'
import { adoptLeftoverProfile, adoptVaultSettings } from './leftover-profile'
import {
  readVaultAccounts,
  readVaultSettings,
  type VaultSyncSettings,
  writeVaultAccounts,
  writeVaultSettings,
} from './vault-account-records'
import { moveVaultDirectory, type VaultMoveProgress } from './vault-directory-move'
import { countVisibleEntries } from './visible-entries'

export interface VaultClaimState {
  signedIn: boolean
  accountId: string | null
  /** The root of the account's notes. */
  vaultPath: string
  /** Notes from the time before accounts, which this account may take over. */
  pendingClaim: { legacyPath: string; entryCount: number } | null
}

type Metadata = Pick<
  SyncMetadataStore,
  'adoptLegacyMetadata' | 'getAllFiles' | 'resetVault' | 'setAccount' | 'whenReady'
>

/** Gives each account its own vault, and the first ones what was on the device before accounts. */
export class VaultAccountManager {
  constructor(
    private readonly environment: string,
    private readonly vaultFS: Pick<VaultFileSystem, 'ensureRoot' | 'getRootDir' | 'setRootDir'>,
    private readonly metadata: Metadata,
    private readonly files: DataFiles = getHost().files,
  ) {}

  vaultLeaf(): string {
    return vaultLeafName(this.environment)
  }

  accountRoot(account: string): string {
    return `${profileRoot(account)}/${this.vaultLeaf()}`
  }

  anonymousVaultRoot(): string {
    return `${profileRoot(null)}/${this.vaultLeaf()}`
  }

  accountWorkspaceRoot(account: string): string {
    return `${profileRoot(account)}/${this.leftoverWorkspaceRoot()}`
  }

  /** Where the chat workspaces were before accounts. */
  leftoverWorkspaceRoot(): string {
    return workspaceLeafName(this.environment)
  }

  /** Points the vault at the account's notes and says whether old notes wait to be claimed. */
  async inspect(userId: unknown): Promise<VaultClaimState> {
    const accountId = sanitizeAccountId(userId)
    const vaultPath = accountId ? this.accountRoot(accountId) : this.anonymousVaultRoot()
    // Before any wait: of two calls the later one decides.
    this.vaultFS.setRootDir(vaultPath)
    const pendingClaim = accountId ? await this.pendingClaim(accountId) : null
    return { signedIn: accountId !== null, accountId, vaultPath, pendingClaim }
  }

  private async pendingClaim(account: string): Promise<VaultClaimState['pendingClaim']> {
    const { legacyClaimedBy, skipped } = readVaultAccounts(this.environment)
    if (legacyClaimedBy || skipped.has(account)) return null
    if (await this.countNotes(this.accountRoot(account))) return null
    const legacyPath = this.vaultLeaf()
    const entryCount = await this.countNotes(legacyPath)
    return entryCount ? { legacyPath, entryCount } : null
  }

  private countNotes(folder: string): Promise<number> {
    return countVisibleEntries(folder, this.files)
  }

  /** Binds notes and sync metadata to the account; a pending claim leaves its vault untouched. */
  async applyAccount(userId: unknown): Promise<VaultClaimState> {
    this.metadata.setAccount(sanitizeAccountId(userId))
    const state = await this.inspect(userId)
    await this.metadata.whenReady()
    if (!state.accountId || state.pendingClaim || !this.isBoundTo(state)) return state

    // In this order: a sync under way writes each note before it records it.
    const hadSynced = this.syncedFiles().length > 0
    const wasEmpty = !(await this.countNotes(state.vaultPath))
    if (wasEmpty) await this.recoverVault(state.accountId)
    if (!this.isBoundTo(state)) return state
    if (wasEmpty && hadSynced) this.forgetSyncedFiles()
    await this.vaultFS.ensureRoot()
    return state
  }

  /** False when another account was bound in the meantime. */
  private isBoundTo(state: VaultClaimState): boolean {
    return this.vaultFS.getRootDir() === state.vaultPath
  }

  /**
   * A vault emptied outside the app is filled from the server again. Without this the sync would
   * take its notes for deleted, and delete them there too.
   */
  private forgetSyncedFiles(): void {
    const { length } = this.syncedFiles()
    if (!length) return
    console.warn(
      `[mobile-vault-account] Empty vault with ${length} stale sync file(s); resetting metadata`,
    )
    this.metadata.resetVault(DEFAULT_VAULT_ID)
  }

  private syncedFiles() {
    return Object.values(this.metadata.getAllFiles(DEFAULT_VAULT_ID)).filter(
      (file) => !file.deleted && !file.remoteMissing,
    )
  }

  /** Carries out the user's choice about the old notes. A failed move leaves the claim pending. */
  async resolve(
    userId: unknown,
    choice: 'claim' | 'skip',
    onProgress: (progress: VaultMoveProgress) => void = () => undefined,
  ): Promise<VaultClaimState> {
    const state = await this.inspect(userId)
    const { accountId, pendingClaim } = state
    if (!accountId) return this.applyAccount(null)
    if (pendingClaim && choice === 'claim') await this.claimLegacyVault(accountId, onProgress)
    if (pendingClaim && choice === 'skip') {
      const record = readVaultAccounts(this.environment)
      record.skipped.add(accountId)
      writeVaultAccounts(this.environment, record)
    }
    onProgress({ phase: 'finishing', done: 1, total: 1 })
    return this.isBoundTo(state) ? this.applyAccount(userId) : state
  }

  private async claimLegacyVault(
    account: string,
    onProgress: (progress: VaultMoveProgress) => void,
  ): Promise<void> {
    // The account's own vault is empty: what is known of notes in it would let the sync delete them.
    this.metadata.setAccount(account)
    await this.metadata.whenReady()
    this.forgetSyncedFiles()
    // Before the move: a sync that finds the notes must know that another account may have synced them.
    this.metadata.adoptLegacyMetadata(account)
    await this.metadata.whenReady()
    await moveVaultDirectory(this.vaultLeaf(), this.accountRoot(account), onProgress, this.files)
    const record = readVaultAccounts(this.environment)
    writeVaultAccounts(this.environment, { ...record, legacyClaimedBy: account })
    adoptVaultSettings(this.environment, account)
  }

  /** The old notes may come back, from a backup for instance, after the account had claimed them. */
  private async recoverVault(account: string): Promise<void> {
    const [root, claimed] = [this.accountRoot(account), this.vaultLeaf()]
    if (readVaultAccounts(this.environment).legacyClaimedBy !== account) return
    const found = await this.countNotes(claimed)
    if (!found) return
    console.log(
      `[mobile-vault-account] Recovering ${found} vault item(s) from ${claimed} → ${root}`,
    )
    await moveVaultDirectory(claimed, root, undefined, this.files).catch((error) =>
      console.warn(`[mobile-vault-account] Recovery from ${claimed} failed:`, error),
    )
  }

  /** Gives the first account of the device its chat workspaces and preferences from before. */
  adoptLeftoverProfileIfNeeded(account: string, preferenceKeys: string[]): Promise<void> {
    return adoptLeftoverProfile(this.environment, account, preferenceKeys, this.files)
  }

  loadVaultSettings(account: string | null): VaultSyncSettings | null {
    return account ? readVaultSettings(this.environment, account) : null
  }

  saveVaultSettings(account: string | null, settings: VaultSyncSettings): void {
    if (account) writeVaultSettings(this.environment, account, settings)
  }
}
