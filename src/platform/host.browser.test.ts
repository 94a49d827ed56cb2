import { expect, it, vi } from 'vitest'
import { openHost } from './open-host'

it('downloads a file under its own name and opens only web pages outside', async () => {
  const { files, outside } = await openHost()
  await files.write('users/u1/vault/slides.pptx', 'slides')

  const clicked: HTMLAnchorElement[] = []
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    clicked.push(this)
  })
  await outside.openFile('users/u1/vault/slides.pptx', 'application/vnd.ms-powerpoint')
  expect(clicked[0]?.download).toBe('slides.pptx')
  expect(await (await fetch(clicked[0]!.href)).text()).toBe('slides')
  click.mockRestore()

  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  await outside.openInAppBrowser('https://example.com/terms')
  await expect(outside.openInAppBrowser('javascript:alert(1)')).rejects.toThrow()
  expect(open.mock.calls).toEqual([['https://example.com/terms', '_blank', 'noopener']])
  open.mockRestore()
})
