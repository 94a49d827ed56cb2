import { type IDBPDatabase, type OpenDBCallbacks, openDB, unwrap } from 'idb'

interface PageListener {
  /** Called before the transactions of the page are ended. */
  leave(): void
  /** Called when the user is back in the same page, before anything else goes on there. */
  comeBack(): void
}

/**
 * WebKit lets a page that the user leaves fall asleep with its transactions, and those of every later
 * page wait for them. So no transaction outlives its page.
 */
const underWay = new Set<IDBTransaction>()
const listeners: PageListener[] = []
let isLeft = false
/** Pending while the user is elsewhere; another one in each visit. */
let here = Promise.resolve()
let endAbsence = () => {}

globalThis.addEventListener?.('pagehide', () => {
  isLeft = true
  here = new Promise((resolve) => {
    endAbsence = resolve
  })
  for (const listener of listeners) listener.leave()
  for (const transaction of underWay) abandon(transaction)
})

globalThis.addEventListener?.('pageshow', () => {
  if (!isLeft) return
  isLeft = false
  here = Promise.resolve()
  for (const listener of listeners) listener.comeBack()
  endAbsence()
})

/** Pending while the user has left the page; for good if they don't come back. */
export async function whenHere(): Promise<void> {
  // Browsers take a page's locks before it hears that it is left, and some never say so: but then no timer
  // runs any more.
  await new Promise((end) => setTimeout(end))
  await here
}

/**
 * WebKit cuts off a page's requests as soon as another one is asked for, and tells the page that it is left
 * when that one answers.
 */
const LEAVING_MS = 5_000

/** For a request that has failed: whether the user has left the page since. Pending until they are back. */
export async function wasLeft(): Promise<boolean> {
  const visit = here
  const hold = new AbortController()
  await new Promise<void>((end) => {
    setTimeout(end, LEAVING_MS)
    // The timer rests while the user is away. A page is also shown when it has just been loaded.
    const comeBack = () => visit !== here && end()
    globalThis.addEventListener?.('pageshow', comeBack, { signal: hold.signal })
  })
  hold.abort()
  await here
  return visit !== here
}

export function followPage(listener: PageListener): void {
  listeners.push(listener)
}

/** Says whether nothing of the transaction is kept; otherwise all of it is. */
export function abandon(transaction: Pick<IDBTransaction, 'abort'>): boolean {
  try {
    transaction.abort()
    return true
  } catch {
    return false
  }
}

/** What the page's leaving has ended is done anew when the user is back. */
export async function acrossVisits<Result>(work: () => Promise<Result>): Promise<Result> {
  const visit = here
  try {
    await visit
    if (visit === here) return await work()
  } catch (error) {
    if (visit === here) throw error
  }
  return acrossVisits(work)
}

/** For every database of the app. */
export async function openDatabase<Records>(
  name: string,
  { upgrade, terminated }: Pick<OpenDBCallbacks<Records>, 'upgrade' | 'terminated'>,
): Promise<IDBPDatabase<Records>> {
  const database = await openDB<Records>(name, 1, {
    upgrade(...input) {
      endWithPage(unwrap(input[3]))
      upgrade?.(...input)
    },
    terminated,
  })
  const plain = unwrap(database)
  const begin = plain.transaction.bind(plain)
  plain.transaction = (...input) => endWithPage(begin(...input))
  return database
}

function endWithPage(transaction: IDBTransaction): IDBTransaction {
  if (isLeft) abandon(transaction)
  else underWay.add(transaction)
  const forget = () => underWay.delete(transaction)
  transaction.addEventListener('complete', forget)
  transaction.addEventListener('abort', forget)
  return transaction
}
