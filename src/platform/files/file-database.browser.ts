import { type IDBPDatabase, openDB } from 'idb'
import type { Change, FileRecords } from './file-records.browser'

/** Between two transactions of many small changes. Of notes that arrive, some ten come meanwhile. */
const REST_MS = 50

/** Some web views drop the connection while the app is in the background; the next call reopens it. */
export class FileDatabase {
  private opened: Promise<IDBPDatabase<FileRecords>> | null = null
  private waiting: SharedChange[] = []
  private isWorkingOff = false

  constructor(private readonly name: string) {}

  connect(): Promise<IDBPDatabase<FileRecords>> {
    const forgetConnection = () => {
      this.opened = null
    }
    this.opened ??= openDB<FileRecords>(this.name, 1, {
      upgrade(created) {
        created.createObjectStore('entries', { keyPath: ['parent', 'name'] })
        created.createObjectStore('contents')
      },
      terminated: forgetConnection,
    })
    this.opened.catch(forgetConnection)
    return this.opened
  }

  /**
   * Work of which each part stands for itself. A transaction costs as much as many small changes, so
   * what is asked for until the next one begins shares it.
   */
  changeTogether<Result>(work: (change: Change) => Promise<Result>): Promise<Result> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ work, resolve: (result) => resolve(result as Result), reject })
      if (!this.isWorkingOff) void this.workOff()
    })
  }

  private async workOff(): Promise<void> {
    this.isWorkingOff = true
    while (this.waiting.length) {
      const group = this.waiting
      this.waiting = []
      let outcomes: PromiseSettledResult<unknown>[] = []
      const kept = this.change(async (change) => {
        outcomes = await Promise.allSettled(group.map(({ work }) => work(change)))
      })
      await kept.then(
        () => {
          for (const [index, { resolve, reject }] of group.entries()) {
            const outcome = outcomes[index]
            if (outcome?.status === 'fulfilled') resolve(outcome.value)
            else reject(outcome?.reason)
          }
        },
        (error) => {
          for (const { reject } of group) reject(error)
        },
      )
      await new Promise((resolve) => setTimeout(resolve, REST_MS))
    }
    this.isWorkingOff = false
  }

  /** All of the work is kept, or nothing of it. */
  async change(work: (change: Change) => Promise<unknown>): Promise<void> {
    const transaction = (await this.connect()).transaction(['entries', 'contents'], 'readwrite')
    const kept = transaction.done
    kept.catch(() => undefined)
    try {
      await work(transaction)
    } catch (error) {
      abandon(transaction)
      throw error
    }
    await kept
  }
}

interface SharedChange {
  work: (change: Change) => Promise<unknown>
  resolve(result: unknown): void
  reject(error: unknown): void
}

function abandon(transaction: Change): void {
  try {
    transaction.abort()
  } catch {
    // It has failed by itself.
  }
}
