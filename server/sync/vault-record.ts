/** The newest state of one path. A deleted one keeps the version that was deleted. */
export interface VaultRow {
  path: string
  versionId: string
  hash: string
  size: number
  deleted: boolean
  syncSeq: number
}

/** A file that is announced, but not part of the vault yet. */
interface OpenUpload {
  path: string
  /** The state of the path at that time; 0 when it had none. */
  rowSeq: number
  expiresAt: number
}

export interface StoredContent {
  hash: string
  size: number
}

/** The notes of one account, as the server keeps them. */
export interface VaultRecord {
  /** Counts the changes; every row holds the number of its last one. */
  seq: number
  /** By "/" and the path: no note can be called like a member that every object has. */
  rows: Record<string, VaultRow>
  /** By version, as are the contents; those stay after newer versions have come. */
  uploads: Record<string, OpenUpload>
  contents: Record<string, StoredContent>
}

export const newVaultRecord = (): VaultRecord => ({ seq: 0, rows: {}, uploads: {}, contents: {} })

export function rowAt(vault: VaultRecord, path: string): VaultRow | undefined {
  return vault.rows[`/${path}`]
}

export function liveRows(vault: VaultRecord): VaultRow[] {
  return Object.values(vault.rows).filter((row) => !row.deleted)
}

/** Returns the number of the change. */
export function changeRow(vault: VaultRecord, row: Omit<VaultRow, 'syncSeq'>): number {
  vault.seq += 1
  vault.rows[`/${row.path}`] = { ...row, syncSeq: vault.seq }
  return vault.seq
}
