import type { Browser, JSHandle, Page } from '@playwright/test'
import type { MobileClient } from '@/client/mobile-client'
import { startTestServer } from '../../server/test-server'
import { button, openModule, signIn } from '../orbel-app'
import { watchWork, workFor } from './page-work'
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
    await client.evaluate(async (it, count) => {
      const text = 'Some words of a note with a [[link]] to another one.\n'.repeat(30)
      for (let first = 0; first < count; first += 100) {
        const notes = Array.from({ length: 100 }, (_, n) => `Folder ${first / 100}/Note ${n}.md`)
        await Promise.all(notes.map((path) => it.vaultWrite(path, `# ${path}\n${text}`)))
      }
    }, NOTES)

    const workToFind = async (act: () => Promise<number>, expected: number) => {
      const worked = await watchWork(page)
      const found = await act()
      const work = await worked()
      if (found !== expected) throw new Error(`${found} notes were found, not ${expected}.`)
      return work
    }
    const countNotes = () => client.evaluate(async (it) => (await it.vaultNoteIndex()).length)
    const search = () =>
      client.evaluate(async (it) => (await it.vaultSearch('Folder 99/Note 99.md')).length)
    const list = await workToFind(countNotes, NOTES)
    const screen = await measureScreen(page, client)
    return [
      { what: 'Work to list 10,000 notes', measured: list, unit: 'ms', limit: 300 },
      {
        what: 'Work to search them',
        measured: await workToFind(search, 1),
        unit: 'ms',
        limit: 2_000,
      },
      ...screen,
    ]
  } finally {
    await page.close()
    await server.stop()
  }
}

const WORDS = 'Some **words** with a [[link]], a formula $x^2$, and enough of them to fill a line.'
const noteOf = (chars: number) => {
  const paragraph = `## A heading\n\n${WORDS}\n\n- one\n- two\n\n`
  return paragraph.repeat(Math.ceil(chars / paragraph.length))
}

/** What a user sees of long notes, and of full folders beside small ones. */
async function measureScreen(page: Page, client: JSHandle<MobileClient>): Promise<Result[]> {
  await client.evaluate(async (it, text) => {
    await it.vaultWrite('0 Texts/Long note.md', text)
    for (const [folder, count] of [
      ['0 Full', 10_000],
      ['0 Small', 100],
    ] as const) {
      for (let first = 0; first < count; first += 100) {
        const names = Array.from({ length: 100 }, (_, n) => `${folder}/Note ${first + n}.md`)
        await Promise.all(names.map((path) => it.vaultWrite(path, '')))
      }
    }
  }, noteOf(1_000_000))
  await page.setViewportSize({ width: 390, height: 844 })
  await openModule(page, 'Notes')
  const open = (name: string) => page.locator('.m-vault-file-open', { hasText: name }).tap()
  const back = () => button(page, 'Back').last().tap()

  /** Work from the tap to the first frame with it; the least of a few, for other work only adds to it. */
  const least = async (name: string, shown: string) => {
    const works: number[] = []
    for (let turn = 0; turn < 6; turn++) {
      const row = page.locator('.m-vault-file-open', { hasText: name })
      const show = () =>
        row.evaluate(async (button: HTMLElement, wanted) => {
          button.click()
          do await new Promise(requestAnimationFrame)
          while (!document.querySelector(wanted))
        }, shown)
      works.push(await workFor(page, show))
      // The app ignores the second half of a double tap.
      await page.waitForTimeout(500)
      await back()
      await page.waitForSelector(shown, { state: 'detached' })
    }
    return Math.min(...works)
  }
  await open('0 Texts')
  const longNote = await least('Long note', '.m-note-page h2')
  await back()
  const firstNote = '.m-breadcrumbs ~ .m-vault-list .m-vault-file-item'
  const smallFolder = await least('0 Small', firstNote)
  const fullFolder = await least('0 Full', firstNote)

  await open('0 Full')
  await page.waitForSelector(firstNote)
  return [
    {
      what: 'Work to open a note of 1 MB',
      measured: longNote,
      unit: 'ms',
      limit: 100,
    },
    {
      what: 'A folder of 10,000 notes, beside 100',
      measured: fullFolder / smallFolder,
      unit: '×',
      limit: 2,
    },
    {
      what: 'Gaps in a folder that is flicked through',
      measured: await countGaps(page),
      unit: '',
      limit: 0,
    },
  ]
}

/** Frames in which a place of the list showed no row, while a finger flicks through it. */
const countGaps = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const list = document.querySelector('.m-vault-list')
    if (!list) throw new Error('No folder is open.')
    let gaps = 0
    for (let frame = 0; frame < 300; frame++) {
      list.scrollBy(0, 150)
      await new Promise(requestAnimationFrame)
      const { top, height } = list.getBoundingClientRect()
      const rows = [...list.querySelectorAll('.m-vault-file-item')].map((it) =>
        it.getBoundingClientRect(),
      )
      const places = [0.1, 0.5, 0.9].map((part) => top + height * part)
      if (!places.every((y) => rows.some((it) => it.top <= y && y <= it.bottom))) gaps++
    }
    return gaps
  })
