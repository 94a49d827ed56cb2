import { type IDBPDatabase, openDB } from 'idb'
import type { Change, FileRecords } from './file-records.browser'

/** Some web views drop the connection while the app is in the background; the next call reopens it. */
export class FileDatabase {
  private opened: Promise<IDBPDatabase<FileRecords>> | null = null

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

function abandon(transaction: Change): void {
  try {
    transaction.abort()
  } catch {
    // It has failed by itself.
  }
}
