import { openDB } from 'idb'
import { expect, it, vi } from 'vitest'
import { openBrowserFiles } from './files.browser'
import { describeDataFiles } from './files.cases'

const openFresh = () => openBrowserFiles(`test-files-${crypto.randomUUID()}`)

describeDataFiles('the browser', openFresh)

it('finds the files again after a reload', async () => {
  const database = `test-files-${crypto.randomUUID()}`
  await (await openBrowserFiles(database)).write('a/b.md', 'kept')
  expect(await (await openBrowserFiles(database)).readText('a/b.md')).toBe('kept')
})

it('brings back notes that an earlier build has put below a file', async () => {
  const name = `test-files-${crypto.randomUUID()}`
  const files = await openBrowserFiles(name)
  await files.write('ideas', 'a file')
  await files.write('other/2026/plan.md', 'hidden')
  const database = await openDB(name)
  for (const key of [
    ['other', '2026'],
    ['other/2026', 'plan.md'],
  ]) {
    const entry = await database.get('entries', key)
    await database.put('entries', { ...entry, parent: entry.parent.replace('other', 'ideas') })
    await database.delete('entries', key)
  }
  database.close()

  await expect(files.write('ideas/2026/new.md', 'new')).rejects.toThrow('A file is in the way')
  await files.rename('ideas', 'ideas.txt')
  await files.write('ideas/2026/new.md', 'new')
  expect((await files.list('')).map((entry) => entry.name)).toContain('ideas')
  expect((await files.list('ideas')).map((entry) => entry.name)).toEqual(['2026'])
  expect(await files.readText('ideas/2026/plan.md')).toBe('hidden')
})

it('shows a file under an object URL of the given type', async () => {
  const files = await openFresh()
  await files.write('a.svg', '<svg/>')
  const shown = await fetch(await files.displayUrl('a.svg', 'image/svg+xml'))
  expect(shown.headers.get('Content-Type')).toBe('image/svg+xml')
  expect(await shown.text()).toBe('<svg/>')
})

it('asks the browser once not to clear what exists nowhere else', async () => {
  const persist = vi.spyOn(navigator.storage, 'persist').mockResolvedValue(false)
  const files = await openFresh()
  expect(persist).not.toHaveBeenCalled()
  files.keep?.()
  files.keep?.()
  expect(persist).toHaveBeenCalledOnce()
})
