/** How an account wants its notes synced. */
export interface VaultSyncSettings {
  syncEnabled: boolean
  /** Contents travel over the encrypted channel instead of plain file transfers. */
  privateSyncEnabled: boolean
  allowCellularSync?: boolean
}
