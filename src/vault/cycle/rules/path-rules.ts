import { errorText } from '@/foundation/async/error-text'
import { isWithinVaultPath, vaultBasename } from '@/vault/files/vault-paths'

export const SYNC_CONFLICT_MARKER = '.sync-conflict-'

const CONFLICT_TAG = /\.sync-conflict-[^.]*/g
const TEMPORARY_FILE = /\.sync-(upload-)?tmp$/

/** Hidden files and unfinished transfers stay on the device. */
export function isSyncablePath(path: string): boolean {
  if (TEMPORARY_FILE.test(path)) return false
  return path.split('/').every((segment) => segment !== '' && !segment.startsWith('.'))
}

export function isSyncConflictPath(path: string): boolean {
  return vaultBasename(path).includes(SYNC_CONFLICT_MARKER)
}

/** The note that a conflict copy stems from. */
export function canonicalPathFromConflictPath(path: string): string | undefined {
  if (!isSyncConflictPath(path)) return undefined
  const name = vaultBasename(path)
  const canonicalName = name.replace(CONFLICT_TAG, '')
  return canonicalName ? path.slice(0, -name.length) + canonicalName : undefined
}

/** The user renames a conflict copy to take the place of its note. */
export function isConflictPromoteToCanonical(oldPath: string, newPath: string): boolean {
  return !isSyncConflictPath(newPath) && canonicalPathFromConflictPath(oldPath) === newPath
}

/** Conflict copies are for the user to settle; changes to them stay on the device. */
export function shouldAutoUploadPath(path: string): boolean {
  return !isSyncConflictPath(path)
}

export function isPathAffectedByVaultDelete(
  path: string,
  deletedPath: string | undefined,
  isFolder: boolean,
): boolean {
  if (!deletedPath) return false
  return isFolder ? isWithinVaultPath(path, deletedPath.replace(/\/$/, '')) : path === deletedPath
}

/** The priority path comes first, with all that is in it when it is a folder. */
export function prioritizeByPath<Item extends { path: string }>(
  items: readonly Item[],
  priorityPath: string | undefined,
): Item[] {
  const isFirst = ({ path }: Item) =>
    priorityPath !== undefined && isWithinVaultPath(path, priorityPath)
  return [...items.filter(isFirst), ...items.filter((item) => !isFirst(item))]
}

/** A file vanished while the sync was about to use it. */
export function isLocalFsRaceError(error: unknown): boolean {
  if (typeof error === 'object' && error !== null && 'code' in error && error.code === 'ENOENT') {
    return true
  }
  const text = errorText(error)
  return text.includes('ENOENT') || /no such file or directory/i.test(text)
}
