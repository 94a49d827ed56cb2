import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { runBackHandlers } from '@/foundation/layout/back-handlers'
import { createStore } from '@/foundation/state/store'
import { FileLayers } from './FileLayers'
import { type FileOpening, NOTHING_OPEN, type OpenFiles } from './file-opening'

async function showLayers(open: Partial<OpenFiles>) {
  const store = createStore<OpenFiles>({ ...NOTHING_OPEN, ...open })
  const files = { store, closePreview: () => store.set({ preview: null }) } as FileOpening
  const screen = await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <FileLayers files={files} />
    </I18nProvider>,
  )
  return { ...screen, store }
}

const PICTURE = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>'

const file = (path: string, content = '') => ({ path, content, isVault: false })

test.each([
  ['a page under another name', file('a.txt', '\n <!DOCTYPE HTML><p>Hi'), 'Web', 'iframe'],
  ['a drawing', file('a', '<svg></svg>'), 'SVG', 'iframe'],
  ['a note', file('a.md', '# Hi'), 'Markdown', 'h1'],
  ['a text', file('a.ts', 'let a'), 'Preview', 'pre'],
  ['a picture', { ...file('a.png'), previewUrl: PICTURE }, 'Image', 'img'],
])('shows %s', async (_what, preview, badge, element) => {
  const { getByRole } = await showLayers({ preview })
  const dialog = getByRole('dialog')
  await expect.element(dialog).toHaveTextContent(badge)
  await expect.poll(() => dialog.element().querySelector(element)).not.toBeNull()
  expect(dialog.element().querySelector('iframe')?.sandbox.value ?? '').not.toContain('same-origin')
})

test.each([
  ['a note of blanks', file('a.md', ' \n '), 'Empty file.'],
  ['a film without address', { ...file('a.mp4'), mediaKind: 'video' as const }, 'Could not play'],
  [
    'a film that does not play',
    { ...file('a.mp4'), mediaKind: 'video' as const, previewUrl: 'data:video/mp4;base64,AAAA' },
    'Could not play',
  ],
  ['a picture without address', file('a.png'), "Couldn't preview this image."],
  ['a damaged picture', { ...file('a.png'), previewUrl: 'data:,' }, "Couldn't preview this image."],
  ['a file that is gone', { ...file('a.txt'), failed: true }, "Couldn't open the file"],
])('says so of %s', async (_what, preview, text) => {
  const { getByRole } = await showLayers({ preview })
  await expect.element(getByRole('dialog')).toHaveTextContent(text)
})

test('Back leaves the full screen, then the web page, then the file', async () => {
  const { store, getByRole } = await showLayers({
    preview: file('a.txt', 'x'),
    linkViewer: { url: 'about:blank', fullscreen: false },
  })
  const viewer = getByRole('dialog', { name: 'Web preview' })
  await viewer.getByRole('button', { name: 'Full screen' }).click()
  const frame = viewer.element().querySelector('iframe')

  runBackHandlers()
  expect(store.get().linkViewer).toEqual({ url: 'about:blank', fullscreen: false })
  await expect.element(viewer.getByRole('heading')).toBeVisible()
  expect(viewer.element().querySelector('iframe')).toBe(frame)
  runBackHandlers()
  expect(store.get().linkViewer).toBeNull()
  await expect.element(viewer).not.toBeInTheDocument()
  runBackHandlers()
  expect(store.get().preview).toBeNull()
})
