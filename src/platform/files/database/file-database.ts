import type { IDBPDatabase, IDBPTransaction } from 'idb'
import { abandon, acrossVisits, followPage, openDatabase } from '@/platform/open-database'
import { type AskedChange, carryOut } from './file-changes'
import type { Change, FileRecords } from './file-records'
import { LeftChanges } from './left-changes'

/** Between two transactions of many small changes. Of notes that arrive, some ten come meanwhile. */
const REST_MS = 50

/** Here stands which page has the files. */
const HOLDER: [string, number] = ['holder', 0]

type Reading = IDBPTransaction<FileRecords, ('entries' | 'contents')[], 'readonly'>

/** A change that the page still waits for. */
interface PendingChange {
  asked: AskedChange
  /** Once it has begun. */
  transaction?: Change
  resolve(): void
}

/** Some web views drop the connection while the app is in the background; the next call reopens it. */
export class FileDatabase {
  private opened: Promise<IDBPDatabase<FileRecords>> | null = null
  private readonly pending = new Set<PendingChange>()
  private readonly left = new LeftChanges()
  private isLeft = false
  private isHolder = false
  private isOutdated = false
  private waiting: SharedChange[] = []
  private isWorkingOff = false

  constructor(private readonly name: string) {
    followPage(this)
    // Whoever only looks at the page must not see what was there before, either.
    document.addEventListener('visibilitychange', () => {
      if (!document.hidden) this.inTransaction(async () => {}).catch(() => {})
    })
  }

  connect(): Promise<IDBPDatabase<FileRecords>> {
    const forgetConnection = () => {
      this.opened = null
    }
    this.opened ??= openDatabase<FileRecords>(this.name, {
      upgrade(created) {
        created.createObjectStore('entries', { keyPath: ['parent', 'name'] })
        created.createObjectStore('contents')
      },
      terminated: forgetConnection,
    })
    this.opened.catch(forgetConnection)
    return this.opened
  }

  read<Result>(work: (reading: Reading) => Promise<Result>): Promise<Result> {
    return acrossVisits(async () =>
      work((await this.connect()).transaction(['entries', 'contents'], 'readonly')),
    )
  }

  /** Ends when the change is kept, or when the page is left and the next one will do it. */
  change(...asked: AskedChange): Promise<void> {
    return new Promise((resolve, reject) => {
      const change: PendingChange = { asked, resolve }
      if (this.isLeft) {
        this.leaveToNext(change)
        return
      }
      this.pending.add(change)
      const work = (transaction: Change) => {
        if (!this.pending.has(change))
          throw new Error('This change is done from what the page left')
        change.transaction = transaction
        return carryOut(transaction, asked)
      }
      this.inTransaction(work)
        .then(resolve, reject)
        .finally(() => this.pending.delete(change))
    })
  }

  /** Does what the page before this one has left. */
  async resume(): Promise<void> {
    const failed = (error: unknown) => console.warn('[Storage] A last change failed:', error)
    // Where browsers have no locks, several tabs run the app at once.
    if (navigator.locks) this.hold().catch(failed)
    await Promise.all(this.left.takeOver().map((asked) => this.change(...asked).catch(failed)))
    this.left.keep()
  }

  private async hold(): Promise<void> {
    const page = new TextEncoder().encode(this.left.page).buffer
    await this.inTransaction((change) => change.objectStore('contents').put(page, HOLDER))
    this.isHolder = true
  }

  /**
   * Phones put the tabs to sleep that are not in sight. One that wakes up doesn't know that another has had
   * the app since, and would write its old list of chats over the other's. So it begins anew.
   */
  private async requireHeld(change: Change): Promise<void> {
    if (!this.isHolder) return
    const holder = await change.objectStore('contents').get(HOLDER)
    if (!holder || new TextDecoder().decode(holder) === this.left.page) return
    if (!this.isOutdated) location.reload()
    this.isOutdated = true
    // On a slow line the new page takes seconds, and what is written here until then would be lost.
    document.body.inert = true
    await new Promise<never>(() => {})
  }

  leave(): void {
    // The next page must not do what this one only wanted because it knew no better.
    if (this.isOutdated) return
    this.isLeft = true
    this.left.keep()
    for (const change of this.pending) {
      if (!change.transaction || abandon(change.transaction)) this.leaveToNext(change)
    }
    this.pending.clear()
  }

  comeBack(): void {
    if (this.left.areStillOurs()) {
      this.isLeft = false
      void this.resume()
    } else {
      location.reload()
    }
  }

  private leaveToNext({ asked, resolve }: PendingChange): void {
    if (this.left.add(asked)) resolve()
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
      const kept = this.inTransaction(async (change) => {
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
  private inTransaction(work: (change: Change) => Promise<unknown>): Promise<void> {
    return acrossVisits(async () => {
      const database = await this.connect()
      const transaction = database.transaction(['entries', 'contents'], 'readwrite')
      const kept = transaction.done
      kept.catch(() => undefined)
      try {
        await this.requireHeld(transaction)
        await work(transaction)
      } catch (error) {
        abandon(transaction)
        throw error
      }
      await kept
    })
  }
}

interface SharedChange {
  work: (change: Change) => Promise<unknown>
  resolve(result: unknown): void
  reject(error: unknown): void
}
