import type { LocalFileState } from './rules/content-rules'

/**
 * For what the whole change feed was read before. The same question again would bring the same
 * answer, and the feed of a large vault is long.
 */
export class FullPullMemory {
  private askedAbout = ''
  private answeredAbout = ''
  private explainedPaths: ReadonlySet<string> = new Set()
  private lastCycleAt = Number.POSITIVE_INFINITY

  /** Says whether it is news that the server holds this many files at this point of the feed. */
  isNewCount(remoteFileCount: number, cursor: number): boolean {
    this.askedAbout = `${remoteFileCount} files at ${cursor}`
    return this.askedAbout !== this.answeredAbout
  }

  /** All that the feed brought has arrived here. */
  rememberAnswer(): void {
    this.answeredAbout = this.askedAbout
  }

  /** Of files without metadata, those that were not simply written since the last cycle. */
  unexplained(paths: string[], local: ReadonlyMap<string, LocalFileState>): string[] {
    const isNewFile = (path: string) => (local.get(path)?.mtimeMs ?? 0) > this.lastCycleAt
    return paths.filter((path) => !this.explainedPaths.has(path) && !isNewFile(path))
  }

  rememberCycle(startedAt: number, pathsWithoutMetadata: string[]): void {
    this.lastCycleAt = startedAt
    this.explainedPaths = new Set(pathsWithoutMetadata)
  }
}
