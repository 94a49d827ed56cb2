import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import '@/foundation/styles/index.css'
import { ClientProvider } from '@/client/ClientProvider'
import { openClient } from '@/client/open-client'
import { setClient } from '@/foundation/client-access'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { runBackHandlers } from '@/foundation/layout/back-handlers'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import type { SyncPolicy } from '@/vault/status/facts'
import { VaultSyncNotices } from './browser/sync/VaultSyncNotices'
import { MobileVault } from './MobileVault'
// Loaded late by the app, which takes a busy machine longer than a test may.
import './editor/VaultEditor'
import './note/media/MobilePdfViewer'

const told = vi.fn<(message: string) => void>()
const asked = vi.fn<(question: string) => boolean>()

beforeEach(() => {
  localStorage.clear()
  told.mockReset()
  asked.mockReset().mockReturnValue(true)
  vi.stubGlobal('alert', told)
  vi.stubGlobal('confirm', asked)
  vi.spyOn(window, 'fetch').mockImplementation(async (url, ...rest) => {
    if (String(url).startsWith('blob:')) return realFetch(url, ...rest)
    if (!String(url).includes('/api/client/login')) throw new TypeError('The phone is offline')
    return Response.json({ user: { id: 'u1', username: 'rain' }, accessToken: 't', mode: 'proxy' })
  })
  for (const level of ['debug', 'info', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
})
const realFetch = window.fetch
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** The notes module of somebody whose vault holds these files. */
async function openNotes(files: Record<string, string | Uint8Array<ArrayBuffer>>) {
  setHost(createMemoryHost())
  const { client, vault } = openClient(await loadCredentials(getHost().credentials))
  setClient(client)
  await client.login('rain', 'password')
  const vaultFS = vault.files
  for (const [path, content] of Object.entries(files)) {
    if (typeof content === 'string') await vaultFS.writeFileText(path, content)
    else await vaultFS.writeFile(path, content)
  }
  const screen = (target: { path: string; ts: number } | null) => (
    <ClientProvider client={client}>
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
        <MobileVault
          signedIn
          onOpenSyncSettings={vi.fn()}
          maxSyncFileBytes={100}
          initialFileTarget={target}
        />
      </I18nProvider>
    </ClientProvider>
  )
  const { rerender } = await render(screen(null))
  await expect.element(row('Inbox')).toBeVisible()
  const texts = async () => {
    const entries = (await vaultFS.listFiles()).filter((entry) => !entry.isDirectory)
    const read = entries.map(async ({ path }) => [path, await vaultFS.readFileText(path)])
    return Object.fromEntries(await Promise.all(read)) as Record<string, string>
  }
  return {
    client,
    vaultFS,
    texts,
    openFromChat: (path: string) => rerender(screen({ path, ts: 1 })),
  }
}

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const row = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) })
const title = (name: string) => page.getByRole('heading', { level: 1, name, exact: true })
async function openSheet(name: string): Promise<void> {
  await expect.element(row(name)).toBeVisible()
  row(name).element().parentElement?.querySelector<HTMLElement>('[aria-label=More]')?.click()
  await expect.element(page.getByRole('dialog')).toBeVisible()
}

async function make(kind: 'note' | 'folder', name: string): Promise<void> {
  await button(`New ${kind}`).click()
  await page.getByPlaceholder(kind === 'note' ? 'Note name' : 'Folder name').fill(name)
  await userEvent.keyboard('{Enter}')
}

test('makes notes and folders, and never writes over what is there', async () => {
  // As a Mac writes it: the accent is a letter of its own.
  const cafe = 'Café.md'.normalize('NFD')
  const { texts } = await openNotes({ 'Network plan.md': 'years of work', [cafe]: 'the menu' })
  await make('note', 'network plan.MD')
  await expect
    .poll(() => told.mock.calls.flat())
    .toEqual(['A file named "network plan.md" already exists.'])
  await make('note', 'Café')
  await expect.poll(() => told.mock.lastCall).toEqual(['A file named "Café.md" already exists.'])
  await make('note', 'Inbox')
  await expect.poll(() => told.mock.calls.length).toBe(3)
  expect(told.mock.calls[2]?.[0]).toContain('"Inbox" is a built-in folder name')
  await make('note', '...')
  await expect.poll(() => told.mock.lastCall).toEqual(['A name needs more than dots.'])
  await make('note', '.secret plan')
  await expect.element(title('secret plan')).toBeVisible()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
  await userEvent.keyboard('| a | b |{Enter}| - | - |{Enter}| 1 | 2 |')
  runBackHandlers()
  await make('folder', 'miniprog')
  await expect.poll(() => told.mock.calls.length).toBe(5)
  await expect.poll(texts).toEqual({
    [cafe]: 'the menu',
    'Network plan.md': 'years of work',
    'secret plan.md': '# secret plan\n\n| a | b |\n| - | - |\n| 1 | 2 |',
  })

  runBackHandlers()
  await button('Quick open').click()
  await userEvent.keyboard('ni hao')
  // Safari's Enter that confirms Chinese: the composition has ended before it.
  const confirm = { key: 'Enter', keyCode: 229, bubbles: true, cancelable: true }
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', confirm))
  await userEvent.keyboard('{Control>}a{/Control}pla')
  await page.getByRole('option', { name: /^Network plan/ }).click()
  await expect.element(page.getByText('years of work')).toBeVisible()
  expect(Object.keys(await texts())).toEqual([cafe, 'Network plan.md', 'secret plan.md'])
})

test('marks what the sync leaves out, and shows each file in its own way', async () => {
  await openNotes({
    'a/large.txt': 'line\n'.repeat(40),
    'a/Plan.sync-conflict-1.md': 'x',
    'a/latin.md': new Uint8Array([0x63, 0x61, 0x66, 0xe9]),
    'a/film.mp4': 'no film',
  })
  await row('a').click()
  await expect.element(row('large')).toHaveTextContent('large.txt200 BToo large to sync')
  await expect.element(row('Plan')).toHaveTextContent('Conflict copy')

  await row('large').click()
  await expect.element(title('large.txt')).toBeVisible()
  expect(document.querySelector('pre')?.textContent).toContain('line\nline')
  runBackHandlers()
  await expect.element(title('large.txt')).not.toBeInTheDocument()
  await row('latin').click()
  await expect.element(title('latin')).toBeVisible()
  await expect.element(button('Edit')).not.toBeInTheDocument()
  runBackHandlers()
  await expect.element(title('latin')).not.toBeInTheDocument()
  await row('film').click()
  await expect.element(page.getByText('Could not play this media format')).toBeVisible()
  await expect.element(page.getByText('7 B', { exact: true }).last()).toBeVisible()
})

test('of two files tapped in a row the last stays open, and is deleted where its folder has gone', async () => {
  const { client, texts } = await openNotes({ 'a/film.mp4': 'no film', 'a/slow.md': 'Words' })
  const read = client.vaultRead
  let endReading = () => {}
  const reading = new Promise<void>((resolve) => {
    endReading = resolve
  })
  vi.spyOn(client, 'vaultRead').mockImplementationOnce((path) => reading.then(() => read(path)))
  await row('a').click()
  await row('slow').click()
  await row('film').click()
  await expect.element(title('film.mp4')).toBeVisible()
  endReading()

  await client.vaultRename('a', 'b')
  asked.mockReturnValueOnce(false)
  await button('Delete file').click()
  await expect.poll(() => asked.mock.calls).toHaveLength(1)
  await expect.element(title('film.mp4')).toBeVisible()
  expect(Object.keys(await texts())).toContain('b/film.mp4')
  await button('Delete file').click()
  await expect.poll(texts).toEqual({ 'b/slow.md': 'Words' })
})

test('a held file opens its sheet, which the tap that ends the press does not hit', async () => {
  await openNotes({ 'Plan.md': '' })
  await expect.element(row('Plan')).toBeVisible()
  const held = row('Plan').element()
  /** As phones send it; says whether a tap follows. */
  const touch = (type: 'down' | 'up') => {
    const finger = { bubbles: true, cancelable: true }
    held.dispatchEvent(new PointerEvent(`pointer${type}`, finger))
    return held.dispatchEvent(new Event(type === 'down' ? 'touchstart' : 'touchend', finger))
  }
  touch('down')
  await expect.element(page.getByRole('dialog')).toBeVisible()
  expect(touch('up')).toBe(false)

  runBackHandlers()
  touch('down')
  expect(touch('up')).toBe(true)
})

test('Back closes the search, then the sheet above it, then goes up', async () => {
  await openNotes({ 'a/b/note.md': '' })
  await row('a').click()
  await row('b').click()
  await button('Search notes').click()
  await openSheet('note')
  const field = page.getByPlaceholder('Search notes')

  runBackHandlers()
  await expect.element(field).not.toBeInTheDocument()
  await expect.element(page.getByRole('dialog')).toBeVisible()
  runBackHandlers()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  runBackHandlers()
  await expect.element(row('b')).toBeVisible()
  runBackHandlers()
  await expect.element(row('Inbox')).toBeVisible()
  expect(runBackHandlers()).toBe(false)
})

test('an empty search ends the one before it, and the next one can begin', async () => {
  const { client } = await openNotes({ 'a.md': 'a boat' })
  vi.spyOn(client, 'vaultSearch').mockReturnValueOnce(new Promise(() => {}))
  await button('Search notes').click()
  const field = page.getByPlaceholder('Search notes')
  await field.fill('slow')
  await userEvent.keyboard('{Enter}')
  await field.fill('')
  await userEvent.keyboard('{Enter}')
  await field.fill('boat')
  await page.getByRole('search').getByRole('button', { name: 'Search notes' }).click()
  await expect.element(row('a.md')).toBeVisible()
})

test('a search says when it shows only some of the notes', async () => {
  const diary = Array.from({ length: 51 }, (_, day) => [`Diary/${day + 10}.md`, 'With Ann'])
  await openNotes({ 'a.md': 'a boat', ...Object.fromEntries(diary) })
  await button('Search notes').click()
  const field = page.getByPlaceholder('Search notes')
  const hint = page.getByText('No more than 50 notes are shown')
  await field.fill('Ann')
  await userEvent.keyboard('{Enter}')
  await expect.element(hint).toBeInTheDocument()
  await field.fill('boat')
  await userEvent.keyboard('{Enter}')
  await expect.element(row('a.md')).toBeVisible()
  await expect.element(hint).not.toBeInTheDocument()
})

test('Back leads from a note to the results that it was found among', async () => {
  await openNotes({ 'a.md': 'a boat', 'b.md': 'two boats' })
  await button('Search notes').click()
  await page.getByPlaceholder('Search notes').fill('boat')
  await userEvent.keyboard('{Enter}')
  await row('a.md').click()
  await expect.element(title('a')).toBeVisible()
  runBackHandlers()
  await expect.element(title('a')).not.toBeInTheDocument()
  await expect.element(row('b.md')).toBeVisible()
  runBackHandlers()
  await expect.element(row('Inbox')).toBeVisible()
})

test('links lead to notes, headings and files; one that fits several lets the user choose', async () => {
  const filler = 'A line of text.\n\n'.repeat(3000)
  await openNotes({
    'Start.md': `[[Far]] [[a/scan.pdf]] [[Ideas]] [[map.png]] [[nowhere]] [[#Below]]\n\n${filler}## Below`,
    'deep/Far.md': 'Here at last',
    'a/scan.pdf': 'no PDF',
    'a/Ideas.md': 'Bread',
    'b/Ideas.md': 'Mountains',
    'a/map.png': 'no picture',
    'b/map.png': 'no picture',
  })
  await row('Start').click()
  await expect.element(button('nowhere')).not.toBeInTheDocument()
  await button('Below').click()
  await expect.element(page.getByRole('heading', { name: 'Below' })).toBeInViewport()
  await button('map.png').click()
  await page.getByRole('option', { name: /b\/map/ }).click()
  await expect.element(page.getByText('Could not play this media format')).toBeVisible()
  runBackHandlers()
  await row('Start').click()
  await button('Ideas').click()
  await page.getByRole('option', { name: /b\/Ideas/ }).click()
  await expect.element(page.getByText('Mountains')).toBeVisible()
})

test('who goes on from the page to the editor and back stays at the same place', async () => {
  const days = Array.from({ length: 200 }, (_, n) => `## Day ${n}\n\nIt **rained** on day ${n}.\n`)
  await openNotes({ 'Diary.md': `[[#Day 90]]\n\n${days.join('\n')}\nThe end` })
  await row('Diary').click()
  await button('Day 90').click()
  const day = page.getByText('It rained on day 90.')
  await expect.element(day).toBeInViewport()
  await button('Edit').click()
  await expect.element(page.getByRole('textbox')).toBeVisible()
  await expect.element(day).toBeInViewport()
  await page.getByRole('textbox').click()
  await userEvent.keyboard('{Control>}{End}{/Control}')
  const end = page.getByText('The end')
  await expect.element(end).toBeInViewport()
  await button('Preview').click()
  await expect.element(button('Edit')).toBeVisible()
  await expect.element(end).toBeInViewport()
})

test('a heading that a link has missed does not take the cursor away once it is written', async () => {
  const { texts } = await openNotes({ 'Start.md': '[plan](Plan.md#Later)', 'Plan.md': 'Now' })
  await row('Start').click()
  await button('plan').click()
  await expect.element(title('Plan')).toBeVisible()
  await button('Edit').click()
  await page.getByRole('textbox').click()
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}# Later{Enter}')
  await expect.poll(texts).toMatchObject({ 'Plan.md': 'Now\n# Later\n' })
  // Longer than it takes to look for a heading.
  await new Promise((resolve) => setTimeout(resolve, 200))
  await userEvent.keyboard('Words')
  await expect.poll(texts).toMatchObject({ 'Plan.md': 'Now\n# Later\nWords' })
})

test('a chat opens a note by its name alone', async () => {
  const { openFromChat } = await openNotes({ 'deep/Far.md': 'Here at last' })
  await openFromChat('Far.md')
  await expect.element(page.getByText('Here at last')).toBeVisible()
  runBackHandlers()
  await expect.element(page.getByRole('heading', { name: 'deep' })).toBeVisible()
})

/** A chat asks for a note that only the next sync can bring. The answer ends that sync. */
async function askForLateNote({ client, openFromChat }: Awaited<ReturnType<typeof openNotes>>) {
  const status = { ...(await client.getVaultSyncStatus()), mode: 'normal' as const }
  vi.spyOn(client, 'getVaultSyncStatus').mockResolvedValue(status)
  const watch = vi.spyOn(client, 'onVaultSyncStatusChanged')
  await openFromChat('Late.md')
  await expect.poll(() => watch).toHaveBeenCalled()
  const hearStatus = watch.mock.lastCall![0]
  return async () => {
    for (const state of ['syncing', 'idle'] as const) hearStatus({ ...status, state })
    // Longer than it takes to open a note.
    await new Promise((resolve) => setTimeout(resolve, 300))
  }
}

test('a note that a chat waits for does not open over one that was opened meanwhile', async () => {
  const notes = await openNotes({ 'Near.md': 'Here' })
  const endSync = await askForLateNote(notes)
  await row('Near').click()
  await expect.element(title('Near')).toBeVisible()
  await notes.vaultFS.writeFileText('Late.md', 'There')
  await endSync()
  await expect.element(title('Near')).toBeVisible()
})

test.each([
  ['comes', { 'Late.md': 'There' }],
  ['is nowhere', {}],
])('who writes on while a chat waits for a note does not hear when it %s', async (_, found) => {
  const notes = await openNotes({ 'Near.md': 'Here' })
  await row('Near').click()
  await button('Edit').click()
  await page.getByRole('textbox').click()
  const endSync = await askForLateNote(notes)
  await userEvent.keyboard('x')
  for (const [path, text] of Object.entries(found)) await notes.vaultFS.writeFileText(path, text)
  await endSync()
  await expect.element(title('Near')).toBeVisible()
  expect(told).not.toHaveBeenCalled()
})

test('a link opens its note that was made while the vault was being read', async () => {
  const { client, vaultFS } = await openNotes({ 'Plan.md': 'See [[Harbour]]' })
  const list = client.vaultList
  let endReading = () => {}
  const reading = new Promise<void>((resolve) => {
    endReading = resolve
  })
  const isRead = vi.fn()
  vi.spyOn(client, 'vaultList').mockImplementation(async (...place) => {
    const entries = await list(...place)
    if (place.length > 0) return entries
    isRead()
    await reading
    return entries
  })
  await row('Plan').click()
  await expect.poll(() => isRead).toHaveBeenCalled()
  await vaultFS.writeFileText('Harbour.md', 'Boats')
  await button('Harbour').click()
  endReading()
  await expect.element(title('Harbour')).toBeVisible()
})

test('the data of an app opens to be read, and is edited only after two questions', async () => {
  await openNotes({ 'miniprog_data/tea/log.md': 'green' })
  for (const folder of ['miniprog_data', 'tea', 'log']) await row(folder).click()
  await expect.element(page.getByText('opens in read-only preview by default')).toBeVisible()
  asked.mockReturnValueOnce(true).mockReturnValueOnce(false)
  await button('Edit').click()
  await expect.poll(() => asked.mock.calls.length).toBe(2)
  await expect.element(button('Edit')).toBeVisible()
  await button('Edit').click()
  await button('Preview').click()
  await button('Edit').click()
  await expect.element(button('Preview')).toBeVisible()
  expect(asked).toHaveBeenCalledTimes(4)
})

test('a folder moves with its notes, not into itself, and links follow', async () => {
  const { texts } = await openNotes({
    'alpha/beta/a.md': '![](pic.png)',
    'alpha/beta/pic.png': '',
    'alphabet/x.md': '[[alpha/beta/a]]',
    'gamma/alpha/taken.md': '',
  })
  await openSheet('alpha$')
  await button('Move…').click()
  const dialog = page.getByRole('dialog')
  const choice = (name: string) => dialog.getByRole('button', { name, exact: true })
  await expect.element(choice('alphabet')).toBeVisible()
  await expect.element(choice('alpha/beta')).not.toBeInTheDocument()
  await choice('gamma').click()
  await expect.element(dialog).toHaveTextContent('already exists in the destination folder')
  await expect.element(choice('Move')).toBeDisabled()
  await choice('alphabet').click()
  await expect.element(dialog).toHaveTextContent('Will be moved to: alphabet/alpha')
  await choice('Move').click()
  await expect.element(dialog).not.toBeInTheDocument()
  await expect.poll(texts).toMatchObject({ 'alphabet/alpha/beta/a.md': '![](pic.png)' })
  expect((await texts())['alphabet/x.md']).toBe('[[alpha/beta/a]]')
})

test('a picture that other notes show is renamed once the user has said how', async () => {
  const { texts } = await openNotes({ 'cat.png': 'x', 'a.md': '![[cat.png]]' })
  await openSheet('cat.png')
  await button('Rename').click()
  const name = page.getByRole('textbox')
  await name.fill(' ')
  await userEvent.keyboard('{Enter}')
  await name.fill('dog')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('a.md', { exact: true }).last()).toBeVisible()
  await button('Close').click()
  await expect.element(name).toHaveValue('dog')
  await userEvent.keyboard('{Enter}')
  await button('These notes too').click()
  await expect.poll(texts).toEqual({ 'dog.png': 'x', 'a.md': '![[dog.png]]' })
  expect(told).not.toHaveBeenCalled()
})

test('a picture that is drawn anew is shown so in the open note, read or written', async () => {
  const drawing = async (width: number) => {
    const canvas = Object.assign(document.createElement('canvas'), { width, height: 10 })
    const picture = await new Promise<Blob | null>((done) => canvas.toBlob(done))
    return new Uint8Array((await picture?.arrayBuffer()) ?? [])
  }
  const { vaultFS } = await openNotes({
    'Sales.md': 'Sales\n\n![[chart.png]]\n\nEnd',
    'chart.png': await drawing(10),
  })
  const shownWidth = () => document.querySelector<HTMLImageElement>('img[src]')?.naturalWidth
  await row('Sales').click()
  await expect.poll(shownWidth).toBe(10)
  await vaultFS.writeFile('chart.png', await drawing(20))
  await expect.poll(shownWidth).toBe(20)
  await button('Edit').click()
  await expect.element(page.getByRole('textbox')).toBeVisible()
  await expect.poll(shownWidth).toBe(20)
  await vaultFS.writeFile('chart.png', await drawing(30))
  await expect.poll(shownWidth).toBe(30)
})

test('deleting a picture leaves the one of the same name that a note shows', async () => {
  const { texts } = await openNotes({
    'old/cat.png': 'x',
    'pics/cat.png': 'y',
    'note.md': '![new](pics/cat.png)\n\n![old](old/cat.png)',
    'other.md': '![[old/cat.png]]',
  })
  await row('note').click()
  const picture = page.getByRole('img', { name: 'new' })
  await expect.element(picture).toBeInTheDocument()
  picture
    .element()
    .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  await button('Delete image').click()
  await button('Delete').click()
  await expect.poll(texts).toEqual({
    'old/cat.png': 'x',
    'note.md': '\n\n![old](old/cat.png)',
    'other.md': '![[old/cat.png]]',
  })
  await expect.element(picture).not.toBeInTheDocument()
})

/** Other notes are searched for the picture of one note while the user opens the next. */
async function goOnDuringSearch(action: string) {
  const { client, texts } = await openNotes({
    'cat.png': 'x',
    'Cats.md': 'A ![](cat.png)',
    'Dogs.md': 'B',
  })
  let endSearch = () => {}
  const searching = new Promise<void>((resolve) => {
    endSearch = resolve
  })
  vi.spyOn(client, 'vaultImageBacklinks').mockImplementation(async () => {
    await searching
    return []
  })
  await row('Cats').click()
  const picture = page.getByRole('img')
  await expect.element(picture).toBeInTheDocument()
  const press = new MouseEvent('contextmenu', { bubbles: true, cancelable: true })
  picture.element().dispatchEvent(press)
  await button(action).click()
  runBackHandlers()
  await row('Dogs').click()
  await expect.element(title('Dogs')).toBeVisible()
  return { texts, endSearch }
}

test.each([
  [
    'Rename image',
    async () => {
      await page.getByRole('textbox').fill('dog')
      await userEvent.keyboard('{Enter}')
    },
    { 'dog.png': 'x', 'Cats.md': 'A ![](dog.png)', 'Dogs.md': 'B' },
  ],
  ['Delete image', () => button('Delete').click(), { 'Cats.md': 'A ', 'Dogs.md': 'B' }],
])(
  '%s changes the note in which it was chosen, whichever is open by then',
  async (action, confirm, left) => {
    const { texts, endSearch } = await goOnDuringSearch(action)
    endSearch()
    await confirm()
    await expect.poll(texts).toEqual(left)
  },
)

test('the question about a picture does not take the keys of who has gone on to write', async () => {
  const { texts, endSearch } = await goOnDuringSearch('Rename image')
  await button('Edit').click()
  await page.getByRole('textbox').click()
  await userEvent.keyboard('{Control>}{End}{/Control}ir')
  endSearch()
  // Longer than it takes to open.
  await new Promise((resolve) => setTimeout(resolve, 200))
  await userEvent.keyboard('ds{Enter}')
  await expect.poll(texts).toMatchObject({ 'cat.png': 'x', 'Dogs.md': 'Birds\n' })
})

test('says what the server asks for, and keeps hidden what was read', async () => {
  const at = (time: number) => ({
    path: 'a/x.md',
    conflictPath: `a/x.sync-conflict-${time}.md`,
    reason: 'concurrent_edit' as const,
    at: time,
  })
  const onOpen = vi.fn()
  const notices = (policy: SyncPolicy, ...times: number[]) => (
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <VaultSyncNotices status={{ policy, conflicts: times.map(at) }} onOpen={onOpen} />
    </I18nProvider>
  )
  const { unmount } = await render(notices({ level: 'recommended' }, 2000, 1000))
  await button('Open').first().click()
  expect(onOpen).toHaveBeenCalledWith('a/x.sync-conflict-2000.md')
  await button('Dismiss').last().click()
  await button('Dismiss').click()
  await expect.element(page.getByRole('status')).not.toBeInTheDocument()
  await unmount()

  const again = await render(notices({ level: 'recommended' }, 2500, 2000, 1000))
  await expect.element(button('Open')).toBeVisible()
  await expect.element(page.getByText('Update the app')).not.toBeInTheDocument()
  await again.rerender(notices({ level: 'blocked', message: 'Too old.' }))
  await expect.element(page.getByRole('status')).toHaveTextContent('Too old.')
  await expect.element(button('Dismiss')).not.toBeInTheDocument()
})
