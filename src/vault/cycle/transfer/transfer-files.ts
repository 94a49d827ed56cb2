import type { SyncRun } from '../run'

let count = 0

/**
 * A file on its way has a short name of its own in the vault's root: a note's name can be as long as
 * the disk allows, and leave no room for an ending.
 */
export function newTransferPath(ending: 'sync-tmp' | 'sync-upload-tmp'): string {
  count += 1
  return `${count}.${ending}`
}

/** What a killed app, or a transfer that was given up, has left behind. */
export async function removeLeftovers({ vaultFS }: SyncRun, paths: string[]): Promise<void> {
  for (const path of paths) await vaultFS.deleteFile(path).catch(() => undefined)
}
