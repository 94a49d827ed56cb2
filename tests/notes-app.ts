import type { Locator, Page } from '@playwright/test'
import type { SyncManager } from '@/vault/sync/manager'
import type { OrbelServer } from '../server/orbel-server'
import { startSyncDevice } from '../server/sync/test-device'
import { button, expect, openModule, signIn } from './orbel-app'

/** A file or folder in the list. */
export const row = (page: Page, name: string) =>
  page.locator('.m-vault-file-item', { hasText: name })

/** A list that scrolls, or whose rows are being measured, takes no tap until it rests. */
export async function tapInList(target: Locator, options?: { timeout: number }): Promise<void> {
  await target.scrollIntoViewIfNeeded(options)
  await target.evaluate(async () => {
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
    const isMoving = () =>
      document.querySelector('.m-vault-list > [style*="pointer-events: none"]') !== null
    for (let still = 0; still < 5; still = isMoving() ? 0 : still + 1) await nextFrame()
  })
  await target.tap(options)
}

export const openRow = (page: Page, name: string) =>
  tapInList(row(page, name).getByRole('button', { name }))

/** From what is open back to the list. */
export const backToList = (page: Page) =>
  page
    .locator('.m-detail-header')
    .getByRole('button', { name: /Back|Close/ })
    .tap()

/** Chooses one of the things that can be done with a file. */
export async function act(page: Page, name: string, action: string): Promise<void> {
  await tapInList(row(page, name).getByRole('button', { name: 'More' }))
  await page.getByRole('dialog').getByRole('button', { name: action }).tap()
}

export async function makeNote(page: Page, name: string): Promise<void> {
  await button(page, 'New note').tap()
  await page.getByPlaceholder('Note name').fill(name)
  await button(page, 'Create').tap()
  await expect(page.getByRole('heading', { name, exact: true })).toBeVisible()
}

const noteEditor = (page: Page) =>
  page.locator('.vault-editor-container [contenteditable=true]').first()

/** Adds to the end of the note that is being edited. */
export async function addToNote(page: Page, text: string): Promise<void> {
  await noteEditor(page).press('Control+End')
  await page.keyboard.insertText(text)
  await expect(page.getByText('Saved', { exact: true })).toBeVisible()
}

/** Brings the demo account's notes onto the device. */
export async function openSyncedNotes(page: Page): Promise<void> {
  await signIn(page)
  await openModule(page, 'Settings')
  await page.getByRole('main').getByRole('button', { name: 'Notes', exact: true }).tap()
  await page.getByRole('switch', { name: 'Sync', exact: true }).tap()
  await openModule(page, 'Notes')
  await expect(row(page, 'Trips')).toBeVisible()
}

/** Another device of the demo account, which has its notes. */
export async function startOtherDevice(server: OrbelServer): Promise<SyncManager> {
  const device = await startSyncDevice(server, { username: 'demo', deviceId: 'tablet' })
  device.syncNow()
  await expect.poll(() => device.vaultFS.exists('Welcome.md')).toBe(true)
  return device
}
