import type { LocalFileState } from '../sync-rules/sync-rules'

/**
 * For what the whole change feed was read before. The same question again would bring the same
 * answer, and the feed of a large vault is long.
 */
export class FullPullMemory {
  private askedAbout = ''
  private explainedPaths: ReadonlySet<string> = new Set()
  private lastCycleAt = Number.POSITIVE_INFINITY

  /** Says whether it is news that the server holds this many files at this point of the feed. */
  isNewCount(remoteFileCount: number, cursor: number): boolean {
    const question = `${remoteFileCount} files at ${cursor}`
    const isNew = question !== this.askedAbout
    this.askedAbout = question
    return isNew
  }

  /** Of files without metadata, those that were not simply written since the last cycle. */
  unexplained(paths: string[], local: ReadonlyMap<string, LocalFileState>): string[] {
    const isNewFile = (path: string) => (local.get(path)?.mtimeMs ?? 0) > this.lastCycleAt
    return paths.filter((path) => !this.explainedPaths.has(path) && !isNewFile(path))
  }

  noteCycle(startedAt: number, pathsWithoutMetadata: string[]): void {
    this.lastCycleAt = startedAt
    this.explainedPaths = new Set(pathsWithoutMetadata)
  }
}
