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
