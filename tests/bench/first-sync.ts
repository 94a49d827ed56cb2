import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import type { Browser } from '@playwright/test'
import { openVaultStore } from '../../server/sync/vault-store'
import { signInTo, startTestServer } from '../../server/test-server'
import { watchWork } from './page-work'
import { buildPeer } from './peers/peer-page'
import { startNotesServer } from './peers/pouch-server'
import { plantState } from './planted-state'
import type { Result } from './result'

const FEW = 500
const MANY = 2_000
const FILLER = 'Some words of a note.\n'.repeat(90)

const notesOf = (count: number) =>
  new Map(
    Array.from({ length: count }, (_, n) => [`Folder ${n % 100}/Note ${n}.md`, `${n}\n${FILLER}`]),
  )

/** What it costs a new browser to fetch all notes of an account, beside a well-kept library. */
export async function measureFirstSync(browser: Browser): Promise<Result[]> {
  const few = await leastOfTwo(() => measureOwnSync(browser, FEW))
  const many = await leastOfTwo(() => measureOwnSync(browser, MANY))
  const peer = await leastOfTwo(() => measurePeer(browser, MANY))
  return [
    {
      what: '2,000 notes to a new browser vs. PouchDB',
      measured: many / peer,
      unit: '×',
      limit: 4,
    },
    {
      what: 'A note of 2,000 vs. one of 500',
      measured: many / few / (MANY / FEW),
      unit: '×',
      limit: 1.5,
    },
  ]
}

/** Other work on the machine only adds to it. */
const leastOfTwo = async (measure: () => Promise<number>) =>
  Math.min(await measure(), await measure())

async function measureOwnSync(browser: Browser, count: number): Promise<number> {
  const stateFolder = await plantState(({ state }, { id }) => {
    const { record, contents } = openVaultStore(state, id)
    for (const [path, text] of notesOf(count)) {
      const bytes = new TextEncoder().encode(text)
      const versionId = createHash('sha256').update(path).digest('hex')
      const content = { hash: createHash('sha256').update(bytes).digest('hex'), size: bytes.length }
      contents.write(versionId, bytes)
      record.contents.put(versionId, content)
      record.changeRow({ path, versionId, ...content, deleted: false })
    }
  })
  const server = await startTestServer({ stateFolder })
  try {
    const { accessToken } = await signInTo(server)
    const call = `fetchNotes('${server.url}', '${accessToken}')`
    return await workForArrival(browser, count, `${server.url}/terms`, 'own-notes.ts', call)
  } finally {
    await server.stop()
    rmSync(stateFolder, { recursive: true, force: true })
  }
}

async function measurePeer(browser: Browser, count: number): Promise<number> {
  const server = await startNotesServer(notesOf(count))
  try {
    const call = `fetchNotes('${server.url}/notes')`
    return await workForArrival(browser, count, server.url, 'pouch-notes.ts', call)
  } finally {
    server.stop()
  }
}

async function workForArrival(
  browser: Browser,
  count: number,
  url: string,
  script: string,
  call: string,
): Promise<number> {
  const page = await browser.newPage()
  try {
    await page.goto(url)
    await page.addScriptTag({ content: await buildPeer(script) })
    const worked = await watchWork(page)
    const arrived = await page.evaluate<number>(call)
    const work = await worked()
    if (arrived < count) throw new Error(`Only ${arrived} of ${count} notes arrived.`)
    return work
  } finally {
    await page.close()
  }
}
