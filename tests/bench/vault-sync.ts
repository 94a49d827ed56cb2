import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import type { Browser, JSHandle, Page } from '@playwright/test'
import type { SyncManager } from '@/vault/sync/manager'
import type { Account } from '../../server/account/accounts'
import type { ServerCore } from '../../server/core/server-core'
import { openVaultStore } from '../../server/sync/vault-store'
import { startTestServer } from '../../server/test-server'
import { signIn } from '../orbel-app'
import { usedMemory } from './memory'
import { workFor } from './page-work'
import { plantState } from './planted-state'
import { median, type Result } from './result'

const NOTES = 10_000
const FILLER = 'Some words of a note.\n'.repeat(90)
const IDLE_CYCLES = 30

const pathOf = (n: number) => `Folder ${n % 100}/Note ${n}.md`

/** The sync of a vault of years, in the store that a browser has. */
export async function measureVaultSync(browser: Browser): Promise<Result[]> {
  const stateFolder = await plantState(plantNotes)
  const server = await startTestServer({ stateFolder, pages: 'dev' })
  const page = await browser.newPage({ baseURL: server.url, hasTouch: true })
  let requests = 0
  page.on('request', (request) => {
    if (request.url().includes('/api/client/sync')) requests += 1
  })
  try {
    const sync = await openSync(page)
    await writeNotes(sync)
    const listing = await compareListing(page, sync)

    const binding = await workFor(page, () => sync.evaluate(startSync))
    if (requests > NOTES / 100) throw new Error(`The first cycle sent ${requests} requests.`)
    const reads = await sync.evaluateHandle(countReads)
    requests = 0
    const idle = await workFor(page, () => sync.evaluate((it) => it.performSyncCycle()))
    const idleRequests = requests
    const idleReads = await reads.evaluate((counter) => counter.files)
    const edit = await workFor(page, () =>
      sync.evaluate(async (it) => {
        await it.vaultFS.writeFileText('Folder 1/Note 1.md', 'An edited note')
        await it.performSyncCycle()
      }),
    )
    const before = await usedMemory(page)
    for (let n = 0; n < IDLE_CYCLES; n++) await sync.evaluate((it) => it.performSyncCycle())
    const growth = (await usedMemory(page)) - before
    return [
      {
        what: 'Listing 10,000 notes vs. reading records',
        measured: listing,
        unit: '×',
        limit: 2,
      },
      { what: 'Work to match them with the server', measured: binding, unit: 'ms', limit: 8_000 },
      { what: 'Work for a cycle without changes', measured: idle, unit: 'ms', limit: 500 },
      { what: 'Its requests', measured: idleRequests, unit: '', limit: 1 },
      { what: 'Files that it reads', measured: idleReads, unit: '', limit: 0 },
      { what: 'Work for a cycle with one edited note', measured: edit, unit: 'ms', limit: 800 },
      { what: 'Memory that 30 cycles add', measured: growth, unit: 'MB', limit: 2 },
    ]
  } finally {
    await page.close()
    await server.stop()
    rmSync(stateFolder, { recursive: true, force: true })
  }
}

/** Notes that the server holds already; how they came there is not measured. */
function plantNotes({ state }: ServerCore, { id }: Account): void {
  const { record } = openVaultStore(state, id)
  for (let n = 0; n < NOTES; n++) {
    const text = pathOf(n) + FILLER
    const hash = createHash('sha256').update(text).digest('hex')
    const versionId = `planted-${n}`
    const content = { hash, size: Buffer.byteLength(text) }
    record.contents.put(versionId, content)
    record.changeRow({ path: pathOf(n), versionId, ...content, deleted: false })
  }
}

function writeNotes(sync: JSHandle<SyncManager>): Promise<void> {
  const notes = { paths: Array.from({ length: NOTES }, (_, n) => pathOf(n)), filler: FILLER }
  return sync.evaluate(async ({ vaultFS }, { paths, filler }) => {
    for (let first = 0; first < paths.length; first += 100) {
      const some = paths.slice(first, first + 100)
      await Promise.all(some.map((path) => vaultFS.writeFileText(path, path + filler)))
    }
  }, notes)
}

/** How much longer a listing takes than reading as many records from the browser's database. */
async function compareListing(page: Page, sync: JSHandle<SyncManager>): Promise<number> {
  const readRecords = () =>
    page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const opening = indexedDB.open('orbel-files')
          opening.onsuccess = () => {
            const database = opening.result
            const reading = database.transaction('entries').objectStore('entries').getAll()
            reading.onsuccess = () => {
              database.close()
              resolve(reading.result.length)
            }
          }
        }),
    )
  const listFiles = () => sync.evaluate(async (it) => (await it.vaultFS.listAllFiles()).length)
  const [reading, listing] = [await timed(readRecords), await timed(listFiles)]
  return listing / reading
}

async function timed(count: () => Promise<number>): Promise<number> {
  const times: number[] = []
  for (let n = 0; n < 7; n++) {
    const begin = performance.now()
    const found = await count()
    times.push(performance.now() - begin)
    if (found < NOTES) throw new Error(`Only ${found} notes were found.`)
  }
  return median(times)
}

/** A sync of its own for the account of a signed-in page, which comes from its sources. */
async function openSync(page: Page): Promise<JSHandle<SyncManager>> {
  // Each module is translated when it is first asked for, which takes a busy machine its time.
  const shell = page.getByRole('navigation')
  await signIn(page).catch(() => shell.waitFor({ timeout: 60_000 }))
  return page.evaluateHandle<SyncManager>(`(async () => {
    const { getClient } = await import('/src/foundation/client-access.ts')
    const { SyncManager } = await import('/src/vault/sync/manager.ts')
    const { accessToken, webUrl } = getClient().getAuthStateSync()
    const sync = new SyncManager('prod')
    sync.vaultFS.setRootDir('users/bench/vault')
    sync.metadata.setAccount('bench')
    sync.configure({ accessToken, webUrl, env: 'prod' })
    return sync
  })()`)
}

/** Resolves when the first cycle has ended. */
function startSync(sync: SyncManager): Promise<void> {
  return new Promise((resolve, reject) => {
    sync.onStatusChanged(({ state, lastSyncAt, lastError }) => {
      if (state === 'idle' && lastSyncAt) resolve()
      if (state === 'error') reject(new Error(lastError))
    })
    sync.updateSettings({ syncEnabled: true, privateSyncEnabled: false })
  })
}

function countReads({ vaultFS }: SyncManager): { files: number } {
  const counter = { files: 0 }
  const read = vaultFS.forEachChunk.bind(vaultFS)
  vaultFS.forEachChunk = (...args) => {
    counter.files += 1
    return read(...args)
  }
  return counter
}
