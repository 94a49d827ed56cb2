import type { DataFiles } from '@/platform/files/files'
import { type FileChange, tellingFiles } from './file-changes'

/**
 * Lets the sync look at a file and replace it without a gap in which the user's save could fall.
 * Ordinary changes run side by side; those of the sync wait for them, and hold back new ones.
 */
export class WriteLock {
  /** The same files, whose changes take part in the lock. */
  readonly files: DataFiles
  private readonly running = new Set<Promise<unknown>>()
  /** Ends with the last of the sync's changes that are asked for. */
  private turn: Promise<void> | undefined

  private readonly unlocked: DataFiles

  constructor(files: DataFiles, tell: (change: FileChange) => void = () => undefined) {
    const unlocked = tellingFiles(files, tell)
    const { writeOver } = unlocked
    this.unlocked = unlocked
    this.files = {
      ...unlocked,
      write: (...args) => this.share(() => unlocked.write(...args)),
      ...(writeOver && { writeOver: (...args) => this.share(() => writeOver(...args)) }),
      append: (...args) => this.share(() => unlocked.append(...args)),
      removeFile: (...args) => this.share(() => unlocked.removeFile(...args)),
      removeFolder: (...args) => this.share(() => unlocked.removeFolder(...args)),
      rename: (...args) => this.share(() => unlocked.rename(...args)),
      copy: (...args) => this.share(() => unlocked.copy(...args)),
    }
  }

  /** `work` gets files of its own: with the locked ones it would wait for itself. */
  exclusively<Result>(work: (files: DataFiles) => Promise<Result>): Promise<Result> {
    const before = this.turn
    const result = (async () => {
      await before
      await Promise.allSettled(this.running)
      return work(this.unlocked)
    })()
    const turn = Promise.allSettled([result]).then(() => {
      if (this.turn === turn) this.turn = undefined
    })
    this.turn = turn
    return result
  }

  private async share<Result>(change: () => Promise<Result>): Promise<Result> {
    while (this.turn) await this.turn
    const running = change()
    this.running.add(running)
    return running.finally(() => this.running.delete(running))
  }
}
