import { beforeEach, expect, it, vi } from 'vitest'
import type { DataFiles } from '../files'

let database: string
beforeEach(() => {
  localStorage.clear()
  database = `test-files-${crypto.randomUUID()}`
})

interface AppPage {
  files: DataFiles
  window: Window & { Uint8Array: Uint8ArrayConstructor }
  /** Its scripts are not ended: the user may come back. */
  leave(): void
  comeBack(): void
}

/** A frame with the app's files: a page of its own. */
async function openPage(): Promise<AppPage> {
  const frame = document.createElement('iframe')
  document.body.append(frame)
  const page = frame.contentWindow as AppPage['window'] & { files?: DataFiles }
  const script = page.document.createElement('script')
  script.type = 'module'
  script.textContent = `
    import { openBrowserFiles } from '${new URL('../files.browser.ts', import.meta.url)}'
    const files = await openBrowserFiles('${database}')
    files.resume()
    window.files = files`
  page.document.body.append(script)
  const files = await vi.waitUntil(() => page.files, { timeout: 25_000 })
  const tell = (event: string) => () => void page.dispatchEvent(new Event(event))
  return { files, window: page, leave: tell('pagehide'), comeBack: tell('pageshow') }
}

it('does in the next page, in its order, what was asked for in the last moments', async () => {
  const { files, window, leave } = await openPage()
  await files.write('old.md', 'old')
  await files.write('gone.md', 'gone')

  const asked = [
    files.write('notes/äpfel.md', 'äpfel'),
    files.append('notes/äpfel.md', new window.Uint8Array([33])),
    files.rename('old.md', 'new.md'),
  ]
  // Others write when they hear that the page is left, some of them in several steps.
  window.addEventListener('pagehide', async () => {
    await files.removeFile('gone.md')
    asked.push(files.write('last.md', 'last'))
  })
  leave()
  await expect.poll(() => asked).toHaveLength(4)
  await Promise.all(asked)

  const next = await openPage()
  const read = ['notes/äpfel.md', 'new.md', 'last.md', 'old.md', 'gone.md']
  expect(await next.files.readTexts(read)).toEqual(['äpfel!', 'old', 'last', null, null])
})

it('holds up no later page, and says nothing of files that it can no longer see', async () => {
  const { files, leave } = await openPage()
  await files.write('a.md', 'a')
  const answered = vi.fn()
  for (const path of ['a.md', 'missing.md']) files.readText(path).then(answered, answered)
  leave()
  files.stat('a.md').then(answered, answered)
  expect(await (await openPage()).files.readText('a.md')).toBe('a')
  expect(answered).not.toHaveBeenCalled()
})

it('changes nothing any more once another page has the files, and begins anew when it is back', async () => {
  const sleeping = await openPage()
  sleeping.leave()
  const { files } = await openPage()
  await files.write('a.md', 'new')
  void sleeping.files.write('a.md', 'from yesterday')
  sleeping.comeBack()
  await vi.waitUntil(() => sleeping.window.document.scripts.length === 0, { timeout: 25_000 })
  expect(await (await openPage()).files.readText('a.md')).toBe('new')
})

it('changes nothing when it wakes up after another page has had the files, and begins anew', async () => {
  const asleep = await openPage()
  await asleep.files.write('chats.json', 'of yesterday')
  const stored = { ...localStorage }
  await (await openPage()).files.write('chats.json', 'of today')
  const { document } = asleep.window
  const takesWords = vi.fn()
  asleep.window.addEventListener('pagehide', () => takesWords(!document.body.inert))

  // For a moment, it still sees the local storage as it was.
  Object.assign(localStorage, stored)
  void asleep.files.write('chats.json', 'of yesterday')
  await vi.waitUntil(() => asleep.window.document.scripts.length === 0, { timeout: 25_000 })
  expect(await (await openPage()).files.readText('chats.json')).toBe('of today')
  expect(takesWords).toHaveBeenCalledWith(false)
})

it('goes on where it was when the user comes back', async () => {
  const { files, window, leave, comeBack } = await openPage()
  await files.write('a.md', 'a')
  const begun = [files.write('a.md', 'b'), files.readText('a.md'), files.readText('last.md')]
  const synced = files.writeOver?.('synced.md', new window.Uint8Array([33]), undefined)
  leave()
  void files.write('last.md', 'last')
  comeBack()
  expect(await Promise.all(begun)).toEqual([undefined, 'b', 'last'])
  expect(await synced).toMatchObject({ name: 'synced.md', size: 1 })
  await files.write('a.md', 'c')
  expect(await (await openPage()).files.readText('a.md')).toBe('c')
})

it('does nothing a second time when a killed browser has forgotten that it was done', async () => {
  const { files, leave } = await openPage()
  leave()
  void files.write('a.md', 'old')
  const stored = { ...localStorage }
  await (await openPage()).files.write('a.md', 'new')
  Object.assign(localStorage, stored)
  expect(await (await openPage()).files.readText('a.md')).toBe('new')
})

it('leaves out what has no room, and all that came after it', async () => {
  const { files, leave } = await openPage()
  leave()
  void files.write('a.md', 'a')
  void files.write('large.md', 'x'.repeat(1_000_000))
  void files.write('b.md', 'b')
  const next = await openPage()
  expect((await next.files.list('')).map(({ name }) => name)).toEqual(['a.md'])
})
