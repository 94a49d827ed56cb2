import type { Browser } from '@playwright/test'
import type { MobileClient } from '@/client/mobile-client'
import { startTestServer } from '../../server/test-server'
import { signIn } from '../orbel-app'
import { watchWork } from './page-work'
import type { Result } from './result'

const NOTES = 10_000

/**
 * A vault of years, in the store that a browser has. The screens show only parts of it, so the
 * client's own members are called, which the page has by name when it comes from the sources.
 */
export async function measureNotes(browser: Browser): Promise<Result[]> {
  const server = await startTestServer({ pages: 'dev' })
  const page = await browser.newPage({ baseURL: server.url, hasTouch: true })
  try {
    // A source that is edited meanwhile must not load the page anew.
    await page.routeWebSocket('**', () => undefined)
    await signIn(page)
    const client = await page.evaluateHandle<MobileClient>(
      `import('/src/foundation/client-access.ts').then((module) => module.getClient())`,
    )
    await client.evaluate(async ({ syncManager: { vaultFS } }, count) => {
      const text = 'Some words of a note with a [[link]] to another one.\n'.repeat(30)
      for (let first = 0; first < count; first += 100) {
        const notes = Array.from({ length: 100 }, (_, n) => `Folder ${first / 100}/Note ${n}.md`)
        await Promise.all(notes.map((path) => vaultFS.writeFileText(path, `# ${path}\n${text}`)))
      }
    }, NOTES)

    const workFor = async (act: () => Promise<number>, expected: number) => {
      const worked = await watchWork(page)
      const found = await act()
      const work = await worked()
      if (found !== expected) throw new Error(`${found} notes were found, not ${expected}.`)
      return work
    }
    const countNotes = () => client.evaluate(async (it) => (await it.vaultNoteIndex()).length)
    const search = () =>
      client.evaluate(async (it) => (await it.vaultSearch('Folder 99/Note 99.md')).length)
    const list = await workFor(countNotes, NOTES)
    return [
      { what: 'Work to list 10,000 notes', measured: list, unit: 'ms', limit: 300 },
      { what: 'Work to search them', measured: await workFor(search, 1), unit: 'ms', limit: 2_000 },
    ]
  } finally {
    await page.close()
    await server.stop()
  }
}
