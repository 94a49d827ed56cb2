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

  constructor(
    files: DataFiles,
    tell: (change: FileChange) => void = () => undefined,
    /** Comes before each change that is not the sync's own. */
    private readonly prepare: (path: string) => Promise<void> = async () => undefined,
  ) {
    const unlocked = tellingFiles(files, tell)
    const { writeOver } = unlocked
    this.unlocked = unlocked
    this.files = {
      ...unlocked,
      write: (...args) => this.share(() => unlocked.write(...args), args[0]),
      ...(writeOver && { writeOver: (...args) => this.share(() => writeOver(...args)) }),
      append: (...args) => this.share(() => unlocked.append(...args), args[0]),
      removeFile: (...args) => this.share(() => unlocked.removeFile(...args), args[0]),
      removeFolder: (...args) => this.share(() => unlocked.removeFolder(...args), args[0]),
      rename: (...args) => this.share(() => unlocked.rename(...args), ...args),
      copy: (...args) => this.share(() => unlocked.copy(...args), args[1]),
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

  private async share<Result>(change: () => Promise<Result>, ...edited: string[]): Promise<Result> {
    while (this.turn) await this.turn
    const running = Promise.all(edited.map(this.prepare)).then(change)
    this.running.add(running)
    return running.finally(() => this.running.delete(running))
  }
}
