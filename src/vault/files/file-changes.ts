import type { DataFiles } from '@/platform/files/files'
import { isSkippedName } from './vault-file-system'

/** A folder stands for all that is in it, the empty path for the vault as a whole. */
export type FileChange =
  { type: 'written' | 'removed'; path: string } | { type: 'moved'; path: string; newPath: string }

/** Where something is different now. */
export const changedPaths = (change: FileChange): string[] =>
  change.type === 'moved' ? [change.path, change.newPath] : [change.path]

/** The same files, which tell of each change as soon as it is done. */
export function tellingFiles(files: DataFiles, tell: (change: FileChange) => void): DataFiles {
  const telling =
    (type: 'written' | 'removed') =>
    <Rest extends unknown[]>(change: (path: string, ...rest: Rest) => Promise<void>) =>
    async (path: string, ...rest: Rest) => {
      await change(path, ...rest)
      tell({ type, path })
    }
  return {
    ...files,
    write: telling('written')(files.write),
    ...(files.writeOver && { writeOver: tellingOfOverwrites(files.writeOver, tell) }),
    append: telling('written')(files.append),
    makeFolder: telling('written')(files.makeFolder),
    removeFile: telling('removed')(files.removeFile),
    removeFolder: telling('removed')(files.removeFolder),
    async rename(path, newPath) {
      await files.rename(path, newPath)
      tell({ type: 'moved', path, newPath })
    },
    async copy(from, path) {
      await files.copy(from, path)
      tell({ type: 'written', path })
    },
  }
}

const tellingOfOverwrites =
  (
    writeOver: NonNullable<DataFiles['writeOver']>,
    tell: (change: FileChange) => void,
  ): NonNullable<DataFiles['writeOver']> =>
  async (path, ...rest) => {
    const written = await writeOver(path, ...rest)
    if (written) tell({ type: 'written', path })
    return written
  }

/** The change as seen from a vault in this folder; null for what no list of its files shows. */
export function changeInVault(change: FileChange, rootDir: string): FileChange | null {
  const inVault = (path: string): string | null => {
    const inside = path.startsWith(`${rootDir}/`) ? path.slice(rootDir.length + 1) : ''
    return inside && !inside.split('/').some(isSkippedName) ? inside : null
  }
  const path = inVault(change.path)
  if (change.type !== 'moved') return path ? { type: change.type, path } : null
  const newPath = inVault(change.newPath)
  if (path && newPath) return { type: 'moved', path, newPath }
  // Whoever replaces a note writes its new text beside it first.
  if (newPath) return { type: 'written', path: newPath }
  return path ? { type: 'removed', path } : null
}
