import type { Locator, Page } from '@playwright/test'
import type { OrbelServer } from '../../server/orbel-server'
import { makeNote } from '../notes-app'
import { button, expect, openModule, write } from '../orbel-app'

interface Place {
  name: string
  /** Resolves when the app shows the word as kept. */
  write: (page: Page, word: string) => Promise<void>
  /** Resolves when the word is there, whatever has happened since. */
  find: (page: Page, word: string) => Promise<void>
}

/** A module shows what was open in it last; this leads to what it begins with. */
async function openBeginning(
  page: Page,
  name: 'Notes' | 'Mini programs',
  beginning: Locator,
  back: Locator,
): Promise<void> {
  await openModule(page, name)
  await expect(async () => {
    await expect(beginning.or(back).first()).toBeVisible()
    if (await back.isVisible()) await back.tap({ timeout: 1000 })
    await expect(beginning).toBeVisible({ timeout: 1000 })
  }).toPass()
}

/** In the root: some folders are there to be read. */
async function openNotes(page: Page): Promise<void> {
  const back = page.locator('.m-detail-header').getByRole('button', { name: /Back|Close/ })
  await openBeginning(page, 'Notes', button(page, 'New note'), back.first())
  const root = button(page, 'Notes root')
  if (await root.isVisible()) await root.tap()
}

/** The service has heard by then of all that the user has done to the notes, unless they sync none. */
export async function syncNotes(page: Page, server: OrbelServer): Promise<void> {
  await openNotes(page)
  const bar = page.locator('.m-sync-bar')
  // Else it may be over before anybody has seen it begin.
  server.faults.add({ path: '/api/client/sync', delayMs: 1000 })
  await button(page, 'Refresh and sync').tap()
  await expect(bar).toHaveClass(/m-sync-(syncing|off)/)
  await expect(bar).not.toHaveClass(/m-sync-syncing/)
}

async function openHabits(page: Page) {
  const back = button(page, 'All mini programs')
  await openBeginning(page, 'Mini programs', button(page, 'New or import'), back)
  await page.getByRole('button', { name: /^Habits/ }).tap()
  return page.frameLocator('iframe[title="Habits"]').frameLocator('iframe')
}

const message = (page: Page, text: string) =>
  page.locator('[data-message-id]', { hasText: text }).first()

/** Where a user writes, each from the home screen. */
export const PLACES: Place[] = [
  {
    name: 'a chat',
    async write(page, word) {
      await button(page, 'New chat').first().tap()
      await write(page, word)
      await expect(message(page, 'scripted model')).toBeVisible()
    },
    async find(page, word) {
      await page.locator('.m-session-row', { hasText: word }).tap()
      await expect(message(page, word)).toBeVisible()
    },
  },
  {
    name: 'a note',
    async write(page, word) {
      await openNotes(page)
      // Its name, which the first line repeats, must not hold the word.
      await makeNote(page, `Note ${word.replace('word', '')}`)
      await page.locator('.cm-content').press('Control+End')
      await page.keyboard.type(word)
      await expect(page.getByText('Saved', { exact: true })).toBeVisible()
    },
    async find(page, word) {
      await openNotes(page)
      const search = page.getByPlaceholder('Search notes')
      if (!(await search.isVisible())) await button(page, 'Search notes').first().tap()
      await search.fill(word)
      await page.keyboard.press('Enter')
      await expect(page.locator('.m-vault-hit mark', { hasText: word }).first()).toBeVisible()
    },
  },
  {
    name: 'a mini program',
    async write(page, word) {
      const habits = await openHabits(page)
      await habits.getByLabel('New habit').fill(word)
      const isKept = page.waitForResponse((answer) =>
        Boolean(answer.ok() && answer.request().postData()?.includes(word)),
      )
      await habits.getByRole('button', { name: 'Add' }).tap()
      await expect(habits.getByText(word).first()).toBeVisible()
      await isKept
    },
    async find(page, word) {
      const habits = await openHabits(page)
      await expect(habits.getByText(word).first()).toBeVisible()
    },
  },
]
