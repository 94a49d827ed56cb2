import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { CloudFilesSection } from './CloudFiles'
import { LocalWorkspaceSection } from './LocalFilesSections'
import { useDrawerPages } from './use-drawer-pages'

const show = (content: React.ReactNode) =>
  render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>{content}</I18nProvider>,
  )

const buttonTexts = (container: Element, selector = 'button') =>
  Array.from(container.querySelectorAll(selector), (button) => button.textContent)

test('only cloud files that are there can be opened, and packs at any time', async () => {
  const file = (path: string, downloadState: ArtifactMirrorItem['downloadState']) =>
    ({ id: path, path, downloadState }) as ArtifactMirrorItem
  const files = [
    file('/workspace/a.md', 'downloading'),
    file('/workspace/b.md', 'ready'),
    file('/workspace/c.md', 'remote'),
    file('/workspace/d/_index.md', 'pending'),
  ]
  const { container } = await show(
    <CloudFilesSection files={files} onOpen={vi.fn()} onOpenPack={vi.fn()} />,
  )
  expect(buttonTexts(container, 'button:disabled')).toEqual([
    'a.md …Downloading · /workspace/a.md',
    'b.mdWorkspace · /workspace/b.md',
  ])
  expect(buttonTexts(container, 'button:enabled')).toHaveLength(2)
})

test('the folders of a workspace are shown but not counted', async () => {
  const entry = (path: string, isDirectory = false) => ({ path, isDirectory, size: 1 })
  const entries = [entry('trip', true), entry('trip/plan.md'), entry('notes.txt')]
  const { container } = await show(
    <LocalWorkspaceSection hasChat entries={entries} loading={false} onOpen={vi.fn()} />,
  )
  await expect.element(page.getByRole('heading')).toHaveTextContent('Workspace (2)')
  expect(buttonTexts(container)).toEqual(['plan.mdtrip/plan.md', 'notes.txtnotes.txt'])
})

function Drawer({ count }: { count: number }) {
  const items = Array.from({ length: count }, (_, index) => index)
  const { shown, body, onScroll } = useDrawerPages(items)
  return (
    <div ref={body} style={{ height: 300, overflow: 'auto' }} onScroll={onScroll}>
      {shown.map((item) => (
        <p key={item} style={{ height: 50, margin: 0 }}>
          {item}
        </p>
      ))}
    </div>
  )
}

test('the drawer grows as its end comes near', async () => {
  const { container } = await render(<Drawer count={40} />)
  const list = container.querySelector('div')!
  const rows = () => list.querySelectorAll('p').length
  for (const length of [15, 30, 40]) {
    await expect.poll(rows).toBe(length)
    list.scrollTop = list.scrollHeight
  }
})
