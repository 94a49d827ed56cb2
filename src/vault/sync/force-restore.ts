/*
 * Rebuilds the server's current files from its change feed, then downloads those that are empty on
 * this device but not there. Files are taken one after another, and each success is recorded in
 * the run. A single failure is counted and the loop goes on, whereas an abort ends the whole run
 * with an exception.
 */
import { pullRemoteChanges } from '../cycle/pull'
import { isSyncablePath } from '../cycle/rules/path-rules'
import type { SyncRun } from '../cycle/run'
import { countDownload, recordSynced } from '../cycle/steps'
import { downloadVersion } from '../cycle/transfer/download'
import { placeDownload } from '../cycle/transfer/local-files'
import type { RemoteChange } from '../wire/messages'

export interface ForceRestoreResult {
  restored: number
  failed: number
  skipped: number
}

/** Fetches the text of every note that is empty here but not on the server. */
export async function restoreEmptyFiles(run: SyncRun): Promise<ForceRestoreResult> {
  const result: ForceRestoreResult = { restored: 0, failed: 0, skipped: 0 }
  const remoteFiles = await fetchRemoteFileMap(run)
  for (const { path, size, mtimeMs, isDirectory } of await run.vaultFS.listAllFiles()) {
    // These appear in none of the three counts.
    if (isDirectory || !isSyncablePath(path)) continue
    const remote = remoteFiles.get(path)
    // Skipped are files with no known version on the server, with any bytes here, or empty on both
    // sides.
    if (!remote?.versionId || size > 0 || !remote.size) {
      result.skipped += 1
      continue
    }
    try {
      const { versionId } = remote
      const staged = await downloadVersion(run, path, { versionId })
      const placed = await placeDownload(run, path, staged, { size, mtimeMs })
      // Comes after the placing, so a file that failed is not recorded as synced.
      recordSynced(run, path, placed, { versionId })
      countDownload(run, placed.size)
      result.restored += 1
    } catch (error) {
      // An abort must leave the loop here, or it would be counted as a failure of this file.
      run.signal.throwIfAborted()
      console.error('[sync] force restore failed', path, error)
      result.failed += 1
    }
  }
  return result
}

async function fetchRemoteFileMap(run: SyncRun): Promise<Map<string, RemoteChange>> {
  const files = new Map<string, RemoteChange>()
  // Reads from cursor 0 and applies changes in turn: a deletion drops the earlier entry, a later
  // version puts the path back.
  for (const change of (await pullRemoteChanges(run, 0)).changes) {
    if (change.deleted) files.delete(change.path)
    else if (change.versionId) files.set(change.path, change)
  }
  return files
}
