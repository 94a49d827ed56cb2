import { afterEach, expect, test, vi } from 'vitest'
import type { MobileClient } from '@/client/mobile-client'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { createStore } from '@/foundation/state/store'
import { chatOf, testScreen } from '../state/test-core'
import { createFileOpening, NOTHING_OPEN } from './file-opening'

afterEach(() => vi.restoreAllMocks())

const files: Record<string, string> = {
  'a.txt': 'Hello',
  'page.html': '<p>Hi</p>',
  'data.xyz': 'a\0b',
}

function openScreen(members: Partial<MobileClient> = {}) {
  const screen = testScreen([chatOf('chat', [])], {
    readSessionWorkspace: async (_id, path) => {
      const text = files[path]
      if (text === undefined) throw new Error('not found')
      return text
    },
    getSessionWorkspaceFileUrl: async (_id, path) => `blob:${path}`,
    prepareSessionWorkspaceHtml: async () => {},
    vaultRead: async (path) => ({ path, content: 'A note' }) as never,
    vaultGetMediaUrl: async (path) => `vault:${path}`,
    ...members,
  })
  const opening = createFileOpening(screen.core, createStore(NOTHING_OPEN), (key) => key)
  return { ...screen, opening, shown: () => opening.store.get() }
}

test.each([
  ['a.txt', false, { content: 'Hello', binary: false }],
  ['page.html', false, { content: '<p>Hi</p>', mimeType: 'text/html' }],
  ['data.xyz', false, { content: '', binary: true, mimeType: 'application/octet-stream' }],
  ['a.pdf', false, { content: '', binary: true, mimeType: 'application/pdf' }],
  ['a.png', false, { content: '', previewUrl: 'blob:a.png' }],
  ['a.avif', false, { content: '', previewUrl: 'blob:a.avif' }],
  ['film.mp4', false, { mediaKind: 'video', previewUrl: 'blob:film.mp4' }],
  ['gone.txt', false, { failed: true }],
  ['notes/a.md', true, { content: 'A note', isVault: true }],
  ['notes/a.png', true, { previewUrl: 'vault:notes/a.png' }],
])('opens %s (note: %s) as %j', async (path, isVault, preview) => {
  const { opening, shown } = openScreen()
  await opening.openArtifact(path, isVault)
  expect(shown().preview).toMatchObject({ path, ...preview })
})

test('a page that is still being prepared does not replace what was opened or closed since', async () => {
  const ready: (() => void)[] = []
  const { opening, shown } = openScreen({
    prepareSessionWorkspaceHtml: () => new Promise((resolve) => ready.push(resolve)),
  })
  const first = opening.openArtifact('page.html', false)
  expect(shown().preview).toMatchObject({ path: 'page.html', loading: true })
  await opening.openArtifact('a.txt', false)
  ready[0]?.()
  await first
  expect(shown().preview?.path).toBe('a.txt')

  const second = opening.openArtifact('page.html', false)
  opening.closePreview()
  ready[1]?.()
  await second
  expect(shown().preview).toBeNull()
})

test('slides open in another app, and the user is told when none does', async () => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {})
  const openSessionPresentation = vi.fn(async () => {})
  const openVaultPresentation = vi.fn(async () => {
    throw new Error('No app')
  })
  const { opening, shown } = openScreen({ openSessionPresentation, openVaultPresentation })
  await opening.openArtifact('deck.PPTX', false)
  await opening.openArtifact('deck.ppt', true)
  expect(openSessionPresentation.mock.calls).toEqual([['chat', 'deck.PPTX']])
  expect(alert.mock.calls).toEqual([['No app']])
  expect(shown().preview).toBeNull()
})

const item = (fields: Partial<ArtifactMirrorItem>) =>
  ({ id: '1', ref: 'ref', path: '/workspace/a.txt', mimeType: '', ...fields }) as ArtifactMirrorItem

test.each([
  [
    { downloadState: 'ready', localPath: 'a.txt' },
    { path: 'a.txt', content: 'Hello' },
  ],
  [
    { downloadState: 'remote', path: '/workspace/x/a.pdf' },
    { path: 'x/a.pdf', binary: true },
  ],
  [{ downloadState: 'remote', path: '/workspace/a.mp3' }, { mediaKind: 'audio' }],
  [{ downloadState: 'downloading' }, null],
] as const)('opens the cloud file %j', async (fields, preview) => {
  const { opening, shown } = openScreen()
  await opening.openWorkspaceItem(item(fields))
  if (preview) expect(shown().preview).toMatchObject(preview)
  else expect(shown().preview).toBeNull()
})

test('a file that is still on its way opens over the chat once it is here', async () => {
  const openWebPreview = vi.fn(async () => {})
  const { core, opening, shown } = openScreen({ openWebPreview })
  const arrive = (fields: Partial<ArtifactMirrorItem>) =>
    core.takeOver(chatOf('chat', [], { workspaceArtifacts: [item(fields)] }))
  arrive({ downloadState: 'downloading' })
  const workspaceFile = item({})
  const opened = opening.openDeliveryFile({ ref: 'ref', name: 'a.txt', workspaceFile })
  arrive({ downloadState: 'ready', localPath: 'a.txt' })
  await opened
  expect(shown().preview).toMatchObject({ path: 'a.txt', content: 'Hello' })
  expect(openWebPreview).not.toHaveBeenCalled()
})

test.each([
  ['scrolls', new PointerEvent('pointerdown'), 'a.txt'],
  ['taps something else', new MouseEvent('click'), undefined],
  ['writes', new KeyboardEvent('keydown', { key: 'a' }), undefined],
])('who %s while a file is on its way', async (_what, event, path) => {
  const { core, opening, shown } = openScreen()
  const arrive = (fields: Partial<ArtifactMirrorItem>) =>
    core.takeOver(chatOf('chat', [], { workspaceArtifacts: [item(fields)] }))
  arrive({ downloadState: 'downloading' })
  const opened = opening.openDeliveryFile({ ref: 'ref', name: 'a.txt', workspaceFile: item({}) })
  window.dispatchEvent(event)
  arrive({ downloadState: 'ready', localPath: 'a.txt' })
  await opened
  expect(shown().preview?.path).toBe(path)
})

test('notes open in the notes, with their ending', () => {
  const { opening, openVaultFile } = openScreen()
  opening.openWikilink(' Plans ')
  opening.openWikilink('b.MD')
  opening.openFile('c.md', true)
  expect(openVaultFile.mock.calls).toEqual([['Plans.md'], ['b.MD'], ['c.md']])
})

test('the link viewer shows pages of the web, never one of the app itself', () => {
  const { opening, shown } = openScreen()
  for (const url of [`${location.origin}/x`, 'javascript:alert(1)', 'file:///etc', 'no address']) {
    opening.openLinkViewer(url)
    expect(shown().linkViewer).toBeNull()
  }
  opening.openLinkViewer('https://a.example/x')
  expect(shown().linkViewer).toEqual({ url: 'https://a.example/x', fullscreen: false })
})
