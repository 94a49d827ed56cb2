import type { Locator } from '@playwright/test'
import {
  act,
  addToNote,
  backToList,
  makeNote,
  openRow,
  openSyncedNotes,
  row,
  startOtherDevice,
} from './notes-app'
import { button, expect, openModule, signIn, test } from './orbel-app'

/** The PDF viewer is large, and comes with the first file that needs it. */
const PATIENTLY = { timeout: 20_000 }

const isLoaded = (picture: Locator) =>
  expect.poll(() => picture.evaluate((it: HTMLImageElement) => it.naturalWidth)).toBeGreaterThan(1)

test('a note is made, written, read, linked, found, renamed, moved and deleted', async ({
  page,
}) => {
  page.on('dialog', (dialog) => dialog.accept())
  await signIn(page)
  await openModule(page, 'Notes')
  await makeNote(page, 'Harbour')
  await addToNote(
    page,
    'Boats from **all** sides.\n\n- one\n- two\n\n| a | b |\n| --- | --- |\n| 1 | 2 |\n',
  )
  await button(page, 'Preview').tap()
  await expect(page.getByRole('listitem')).toHaveText(['one', 'two'])
  await expect(page.getByRole('cell')).toHaveText(['1', '2'])
  await backToList(page)

  await makeNote(page, 'Plan')
  await addToNote(page, 'See the [[Harbour]].')
  await button(page, 'Preview').tap()
  await button(page, 'Harbour').tap()
  await expect(page.getByText('Boats from all sides.')).toBeVisible()
  await backToList(page)

  await act(page, 'Harbour', 'Rename')
  await page.getByRole('textbox', { name: 'Rename' }).fill('Old harbour')
  await button(page, 'Save').tap()
  await button(page, 'New folder').tap()
  await page.getByPlaceholder('Folder name').fill('Places')
  await page.keyboard.press('Enter')
  await expect(row(page, 'Places')).toBeVisible()
  await act(page, 'Old harbour', 'Move')
  await page.getByRole('dialog').getByRole('button', { name: 'Places', exact: true }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Move', exact: true }).tap()
  await expect(row(page, 'Old harbour')).toHaveCount(0)

  await button(page, 'Search notes').tap()
  await page.getByPlaceholder('Search notes').fill('see the')
  await page.keyboard.press('Enter')
  await page.getByRole('main').getByRole('button', { name: 'Plan.md' }).tap()
  await button(page, 'Old harbour').tap()
  await expect(page.getByText('Boats from all sides.')).toBeVisible()
  await backToList(page)
  await button(page, 'Clear search').tap()

  await act(page, 'Places', 'Delete')
  await expect(row(page, 'Places')).toHaveCount(0)
  await page.reload()
  await openModule(page, 'Notes')
  await expect(row(page, 'Plan')).toBeVisible()
  await expect(row(page, 'Places')).toHaveCount(0)
})

test('a picture is shown, renamed in every note that shows it, and removed', async ({ page }) => {
  await openSyncedNotes(page)
  await openRow(page, 'Trips')
  await makeNote(page, 'Album')
  await addToNote(page, '![[the island.png]]')
  await backToList(page)

  await openRow(page, 'Island guide')
  const picture = page.getByRole('img', { name: 'The island from the boat' })
  await isLoaded(picture)
  await picture.dispatchEvent('contextmenu')
  await button(page, 'Rename image').tap()
  await page.getByRole('textbox').fill('our island')
  await button(page, 'Rename').tap()
  await expect(page.getByText('Trips/Album.md')).toBeVisible()
  await button(page, 'These notes too').tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await isLoaded(picture)
  await backToList(page)
  await openRow(page, 'Album')
  const inAlbum = page.getByRole('img', { name: 'our island.png' })
  await isLoaded(inAlbum)

  await inAlbum.dispatchEvent('contextmenu')
  await button(page, 'Delete image').tap()
  await button(page, 'Delete').tap()
  await button(page, 'These notes too').tap()
  await expect(inAlbum).toHaveCount(0)
  await backToList(page)
  await openRow(page, 'Island guide')
  await expect(page.getByText('two kilometres')).toBeVisible()
  await expect(picture).toHaveCount(0)
})

test('a PDF in Chinese is read, whose font is not in the file', async ({ page }) => {
  await openSyncedNotes(page)
  await openRow(page, 'Trips')
  await openRow(page, '渡轮时刻表')
  await expect(page.locator('.m-pdf-text').first()).toContainText('渡轮时刻表', PATIENTLY)
  const ink = () =>
    page
      .locator('.m-pdf canvas')
      .first()
      .evaluate((canvas: HTMLCanvasElement) => {
        const { width, height } = canvas
        const title = canvas.getContext('2d')?.getImageData(0, 0, width, height / 5).data ?? []
        return title.filter((value, index) => index % 4 === 0 && value < 100).length
      })
  await expect.poll(ink, PATIENTLY).toBeGreaterThan(500)
})

test('a note that changed on two devices at once is there in both versions', async ({
  page,
  server,
}) => {
  await openSyncedNotes(page)
  const tablet = await startOtherDevice(server)
  await openRow(page, 'Welcome')
  await button(page, 'Edit').tap()
  await page.context().setOffline(true)
  await addToNote(page, 'From the phone.')
  await tablet.vaultFS.writeFileText('Welcome.md', '# Welcome\n\nFrom the tablet.\n')
  tablet.syncNow()
  await expect.poll(() => tablet.getStatus().stats.filesUploaded).toBe(1)
  tablet.stop()

  await backToList(page)
  await page.context().setOffline(false)
  await button(page, 'Refresh and sync').tap()
  await button(page, 'Open').tap()
  await expect(page.getByText('From the phone.')).toBeVisible()
  await backToList(page)
  await openRow(page, 'Welcome.md')
  await expect(page.getByText('From the tablet.')).toBeVisible()
})

test('Chinese is written with an input method, in the text and in a table', async ({ page }) => {
  await signIn(page)
  await openModule(page, 'Settings')
  await page.getByRole('radio', { name: '中文' }).check()
  await page.getByRole('navigation').getByRole('button', { name: '笔记' }).tap()
  await button(page, '新建笔记').tap()
  await page.getByPlaceholder('笔记名称').fill('湖边')
  await button(page, '新建').tap()
  await expect(page.getByRole('heading', { name: '湖边', exact: true })).toBeVisible()

  const keyboard = await page.context().newCDPSession(page)
  const compose = async (letters: string, words: string) => {
    for (let end = 1; end <= letters.length; end++) {
      const text = letters.slice(0, end)
      await keyboard.send('Input.imeSetComposition', {
        text,
        selectionStart: end,
        selectionEnd: end,
      })
    }
    await keyboard.send('Input.insertText', { text: words })
  }
  const editor = page.locator('.cm-content')
  await editor.press('Control+End')
  await compose('sanbu', '散步')
  await page.keyboard.insertText('\n\n| 天 | 路 |\n| --- | --- |\n| 一 | 山 |\n\n完')
  const cell = page.locator('.cm-live-table td').last()
  await cell.tap()
  await page.keyboard.press('End')
  await compose('shui', '水')
  await expect(cell).toHaveText('山水')
  await button(page, '预览').tap()
  await expect(page.getByText('散步')).toBeVisible()
  await expect(page.getByRole('cell')).toHaveText(['一', '山水'])
  await page.reload()
  await page.getByRole('navigation').getByRole('button', { name: '笔记' }).tap()
  await openRow(page, '湖边')
  await expect(page.getByRole('cell')).toHaveText(['一', '山水'])
})

test.describe('on a wide screen', () => {
  test.use({ viewport: { width: 1280, height: 800 } })

  test('a note stays open beside the list, and its words follow it to its new name', async ({
    page,
  }) => {
    await signIn(page)
    await openModule(page, 'Notes')
    await makeNote(page, 'Draft')
    await addToNote(page, 'Once')
    await page.keyboard.type(' upon')
    await act(page, 'Draft', 'Rename')
    await page.getByRole('textbox', { name: 'Rename' }).fill('Story')
    await page.keyboard.press('Enter')
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await expect(page.getByRole('heading', { name: 'Story', exact: true })).toBeVisible()
    await addToNote(page, ' a time.')
    await expect(row(page, 'Draft')).toHaveCount(0)

    await makeNote(page, 'Other')
    // It pushes the one below it away from the finger.
    await expect(row(page, 'Other')).toBeVisible()
    await openRow(page, 'Story')
    await expect(page.getByText('Once upon a time.')).toBeVisible()
    await backToList(page)
    await expect(page.getByText('Select a note from the sidebar')).toBeVisible()
  })
})
