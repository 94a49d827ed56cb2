import { type IDBPDatabase, type OpenDBCallbacks, openDB, unwrap } from 'idb'

/**
 * WebKit lets a page that the user leaves fall asleep with its transactions, and those of every later
 * page wait for them. So no transaction outlives its page.
 */
const underWay = new Set<IDBTransaction>()
const leaving: (() => void)[] = []
let isLeft = false

globalThis.addEventListener?.('pagehide', () => {
  isLeft = true
  for (const listener of leaving) listener()
  for (const transaction of underWay) abandon(transaction)
  // Other pages may have changed everything while this one slept.
  addEventListener('pageshow', () => location.reload())
})

/** Called before the transactions of a page that is left are ended. */
export function onPageLeft(listener: () => void): void {
  leaving.push(listener)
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

/** In a page that is left a failure means nothing, so nobody hears of it. */
export async function unlessLeft<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work()
  } catch (error) {
    if (isLeft) return new Promise(() => {})
    throw error
  }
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
