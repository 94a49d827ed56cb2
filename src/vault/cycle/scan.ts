import type { VaultEntry } from '../files/vault-file-system'
import { DEFAULT_VAULT_ID } from '../wire/messages'
import { isAutoSyncableFileSize, type LocalFileState } from './rules/content-rules'
import { isSyncablePath } from './rules/path-rules'
import type { SyncRun } from './run'
import { removeLeftovers } from './transfer/transfer-files'

export interface VaultScan {
  local: Map<string, LocalFileState>
  /**
   * Files that take no part, here or on the server. What others change about them is not kept for later:
   * once the limit has risen, only their next change or the whole feed brings it.
   */
  tooLarge: Set<string>
  /** Files to be left alone this time: unreadable, or being written in an open editor. */
  busy: Set<string>
  folders: Set<string>
}

/** Looks at every note. Only those that changed since the last sync are read. */
export async function scanVault(run: SyncRun): Promise<VaultScan> {
  const { vaultFS, metadata, maxFileBytes, signal } = run
  const leftovers: string[] = []
  await vaultFS.ensureRoot()
  const entries = await vaultFS.listAllFiles((path) => leftovers.push(path))
  const folders = entries.filter((entry) => entry.isDirectory).map((entry) => entry.path)
  const scan: VaultScan = {
    local: new Map(),
    tooLarge: new Set(),
    busy: new Set(),
    folders: new Set(folders),
  }
  await removeLeftovers(run, leftovers)
  for (const { path, size, mtimeMs } of entries.filter(isSyncedFile)) {
    if (!isAutoSyncableFileSize(size, maxFileBytes)) {
      console.info(`[sync] skip oversized local file: ${path} (${size} > ${maxFileBytes})`)
      scan.tooLarge.add(path)
      continue
    }
    if (vaultFS.unsavedTexts.has(path)) scan.busy.add(path)
    const cached = metadata.getFileState(DEFAULT_VAULT_ID, path)
    if (cached?.size === size && cached.mtimeMs === mtimeMs && cached.hash) {
      scan.local.set(path, { hash: cached.hash, size, mtimeMs })
      continue
    }
    try {
      const hash = await vaultFS.hashFile(path)
      scan.local.set(path, { hash, size, mtimeMs })
      // The same text, saved again: the next scan need not read it.
      if (cached && cached.hash === hash) {
        metadata.updateFileState(DEFAULT_VAULT_ID, path, { ...cached, size, mtimeMs })
      }
    } catch (error) {
      console.warn('[sync] skip unreadable local file', path, error)
      scan.busy.add(path)
    }
    signal.throwIfAborted()
  }
  return scan
}

/** Looks while no note can move: a scan misses those that go to a folder which it has just left. */
export function hasNotes({ lock, vaultFS }: SyncRun): Promise<boolean> {
  return lock.exclusively(async () => (await vaultFS.listAllFiles()).some(isSyncedFile))
}

const isSyncedFile = ({ path, isDirectory }: VaultEntry) => !isDirectory && isSyncablePath(path)
