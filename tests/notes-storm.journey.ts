import type { Locator, Page } from '@playwright/test'
import { SeededRandom } from '@/foundation/values/seeded-random'
import type { SyncManager } from '@/vault/sync/manager'
import type { OrbelServer } from '../server/orbel-server'
import {
  act,
  backToList,
  makeNote,
  openRow,
  openSyncedNotes,
  startOtherDevice,
  tapInList,
} from './notes-app'
import { button, expect, openModule, test } from './orbel-app'

/** `NOTES_SEED=7 npx playwright test notes-storm` goes another way; a failure names its seed. */
const SEED = Number(process.env.NOTES_SEED ?? 1)
const STEPS = Number(process.env.NOTES_STEPS ?? 20)

const FOLDER = 'Storm'
const QUIET_BYTES = '\uFEFFOnly read.\r\n\r\n\r\n  Two  blanks \t\r\nno end'

test('no word is lost, whatever is done to the notes on two devices at once', async ({
  page,
  server,
}) => {
  test.setTimeout(240_000)
  page.on('dialog', (dialog) => dialog.accept())
  const tablet = await startOtherDevice(server)
  for (const name of ['One', 'Two', 'Three']) {
    const table = '| a | b |\n| --- | --- |\n| 1 | 2 |'
    await tablet.vaultFS.writeFileText(`${FOLDER}/${name}.md`, `# ${name}\n\n${table}\n\nText.\n`)
  }
  await tablet.vaultFS.writeFileText(`${FOLDER}/Quiet.md`, QUIET_BYTES)
  tablet.syncNow()
  await expect.poll(() => tablet.getStatus().stats.filesUploaded).toBe(4)
  await openSyncedNotes(page)
  await openFolder(page)
  await expect(rowNames(page)).toHaveText([/One/, /Quiet/, /Three/, /Two/])

  const storm = new Storm(page, server, tablet, new SeededRandom(SEED).below)
  for (let step = 0; step < STEPS; step++) await storm.next()
  console.log(`Seed ${SEED}: ${storm.done.join(', ')}`)

  await button(page, 'Search notes').tap()
  for (const word of storm.words) await storm.find(word)
  await button(page, 'Clear search').first().tap()
  await expect(rowNames(page).filter({ hasText: 'Gone' })).toHaveCount(0)
  const quiet = await tablet.vaultFS.readFile(`${FOLDER}/Quiet.md`)
  expect(Buffer.from(quiet).toString('utf8')).toBe(QUIET_BYTES)
  tablet.stop()
})

const rowNames = (page: Page) => page.locator('.m-vault-file-name')

async function openFolder(page: Page): Promise<void> {
  await openModule(page, 'Notes')
  await openRow(page, FOLDER)
  await expect(page.getByRole('heading', { name: FOLDER })).toBeVisible()
}

const isForAll = (name: string) => name.endsWith('.md') && !name.startsWith('Quiet')

class Storm {
  /** Every word that stood for more than a second, and was not deleted. */
  readonly words = new Set<string>()
  readonly done: string[] = []
  private count = 0

  constructor(
    private readonly page: Page,
    private readonly server: OrbelServer,
    private readonly tablet: SyncManager,
    private readonly random: (limit: number) => number,
  ) {}

  async next(): Promise<void> {
    const actions = [
      this.write,
      this.write,
      this.write,
      this.writeElsewhere,
      this.writeElsewhere,
      this.rename,
      this.reload,
      this.breakConnection,
      this.readOnly,
      this.writeAndDelete,
    ]
    const action = actions[this.random(actions.length)] ?? this.write
    this.done.push(action.name)
    await action.call(this)
  }

  private newWord(device: string): string {
    const word = `${device}word${++this.count}x`
    this.words.add(word)
    return word
  }

  /** Does something with one of the notes that fit; the sync may take it away just then. */
  private async withNote(
    fits: (name: string) => boolean,
    act: (row: Locator) => Promise<void>,
  ): Promise<void> {
    const choice = this.random(100)
    await expect(async () => {
      const names = (await rowNames(this.page).allTextContents()).filter(fits)
      const name = names[choice % names.length] ?? ''
      await act(this.page.locator('.m-vault-file-item', { hasText: name }).first())
    }).toPass()
  }

  private async openNote(fits = isForAll): Promise<void> {
    await this.withNote(fits, (row) =>
      tapInList(row.locator('.m-vault-file-open'), { timeout: 2000 }),
    )
    await expect(this.page.locator('.m-detail-header')).toBeVisible()
  }

  private async write(): Promise<void> {
    const { page } = this
    await this.openNote()
    await button(page, 'Edit').tap()
    const word = this.newWord('phone')
    const cell = page.locator('.cm-live-table td').last()
    const place = this.random(3)
    if (place === 0 && (await cell.isVisible())) {
      await cell.tap()
      await page.keyboard.press('End')
    } else await page.locator('.cm-content').press(place === 1 ? 'Control+End' : 'Control+Home')
    await page.keyboard.type(` ${word} `)
    // Left at once, read for a moment, or left when all is saved.
    const end = this.random(3)
    if (end === 1) await button(page, 'Preview').tap()
    if (end === 2) await expect(page.getByText('Saved', { exact: true })).toBeVisible()
    await backToList(page)
  }

  private async writeElsewhere(): Promise<void> {
    const { tablet } = this
    const notes = (await tablet.vaultFS.listFiles(FOLDER)).filter(
      ({ path }) => path.endsWith('.md') && !path.includes('Quiet') && !path.includes('conflict'),
    )
    const note = notes[this.random(notes.length)]
    if (!note) return
    const place = this.random(4)
    const word = this.newWord('tablet')
    // As an editor does: the sync waits until the new text is in the file.
    const release = tablet.vaultFS.unsavedTexts.hold(note.path, { save: async () => {}, drop() {} })
    const lines = (await tablet.vaultFS.readFileText(note.path)).split('\n')
    lines.splice(place * 2, 0, word)
    await tablet.vaultFS.writeFileText(note.path, lines.join('\n'))
    release()
    tablet.syncNow()
  }

  private async rename(): Promise<void> {
    const { page } = this
    await this.withNote(
      (name) => isForAll(name) && !name.includes('conflict'),
      (row) => tapInList(row.getByRole('button', { name: 'More' }), { timeout: 2000 }),
    )
    await page.getByRole('dialog').getByRole('button', { name: 'Rename' }).tap()
    await page.getByRole('textbox', { name: 'Rename' }).fill(`Name ${++this.count}`)
    await page.keyboard.press('Enter')
    // A note that the sync has just taken away can't be renamed: the app says so, and keeps the name.
    const dialog = page.getByRole('dialog')
    await expect(async () => {
      if (await dialog.isVisible()) await button(page, 'Cancel').tap({ timeout: 1000 })
      await expect(dialog).toHaveCount(0, { timeout: 1000 })
    }).toPass()
  }

  /** Deleted right after a word: it must not come back with it. */
  private async writeAndDelete(): Promise<void> {
    const { page } = this
    const name = `Gone ${++this.count}`
    await makeNote(page, name)
    await page.locator('.cm-content').press('Control+End')
    await page.keyboard.type('not wanted')
    await backToList(page)
    await act(page, name, 'Delete')
    await expect(rowNames(page).filter({ hasText: name })).toHaveCount(0)
  }

  /** A note is gone from the screen only when its last words are written. */
  private async reload(): Promise<void> {
    await expect(this.page.locator('.m-detail-header')).toHaveCount(0)
    await this.page.reload()
    await openFolder(this.page)
  }

  private async breakConnection(): Promise<void> {
    const status = [500, 503][this.random(2)]
    this.server.faults.add({ path: '/api/client/sync', times: 3, status })
  }

  private async readOnly(): Promise<void> {
    const { page } = this
    await this.openNote((name) => name.startsWith('Quiet'))
    await button(page, 'Edit').tap()
    await expect(page.locator('.cm-content')).toBeVisible()
    await button(page, 'Preview').tap()
    await backToList(page)
  }

  /** Looks again until the phone has it: each note comes by itself, conflict copies last. */
  async find(word: string): Promise<void> {
    const { page, tablet } = this
    await expect(async () => {
      tablet.syncNow()
      await button(page, 'Refresh and sync').tap()
      await page.getByPlaceholder('Search notes').fill(word)
      await page.keyboard.press('Enter')
      await expect(
        page.locator('.m-vault-hit mark', { hasText: word }).first(),
        `"${word}" is in a note (seed ${SEED})`,
      ).toBeVisible({ timeout: 2000 })
    }).toPass({ timeout: 60_000 })
  }
}
