import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { MediaDisplayResolver } from '@/api/media/media-resolver'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import type { DeliverySnapshot } from '@/vault/workspace/delivery-resolution'
import { ChatMarkdown } from '../markdown/ChatMarkdown'
import type { PackHost } from '../pack/host'
import {
  type DeliveredFile,
  DeliveryContextProvider,
  DeliveryPendingProvider,
} from './DeliveryContext'

const file = (path: string, bytes = 2048): TurnArtifact => ({
  id: path,
  ref: `ref-${path}`,
  path: `/workspace/${path}`,
  bytes,
  mimeType: '',
  source: '',
  createdAt: '',
  updatedAt: '',
})
const DOT = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>'
const folder = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => file(`${name}/${index + 10}.txt`))

interface Host {
  files?: TurnArtifact[]
  snapshots?: DeliverySnapshot[]
  areListed?: boolean
  pack?: PackHost
  pending?: boolean
  openFile?: (file: DeliveredFile) => Promise<void>
  resolveMediaUrl?: (ref: string, options?: { fresh?: boolean }) => Promise<string>
  /** Has pictures drawn as in a chat. */
  resolver?: MediaDisplayResolver
}

const showReply = (
  content: string,
  { files, snapshots, areListed, pack, pending = false, openFile, resolveMediaUrl, resolver }: Host,
) =>
  render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <DeliveryContextProvider
        artifacts={files}
        snapshots={snapshots}
        areListed={areListed}
        pack={pack}
        onOpenFile={openFile ?? (async () => {})}
        resolveMediaUrl={resolveMediaUrl}
        resolver={resolver}
        renderImage={resolver ? undefined : ({ ref }, alt) => <img alt={alt} data-ref={ref} />}
      >
        <DeliveryPendingProvider pending={pending}>
          <ChatMarkdown content={content} />
        </DeliveryPendingProvider>
      </DeliveryContextProvider>
    </I18nProvider>,
  )

test('links alone in their paragraph are cards, links among words are not', async () => {
  const { container, getByRole } = await showReply(
    '[Plan](artifact:plan.csv)\n[](/workspace/b.txt)\n\nsee [the plan](artifact:plan.csv)\n\n![Cat](artifact:cat.png)\n![](artifact:cat.png)',
    { files: [file('plan.csv'), file('b.txt', 10), file('cat.png')] },
  )
  await expect.element(getByRole('button', { name: 'Plan 2.0 KB · CSV' })).toBeVisible()
  await expect.element(getByRole('button', { name: 'b.txt 10 B · TXT' })).toBeVisible()
  await expect.element(getByRole('button', { name: 'the plan', exact: true })).toBeVisible()
  expect(container.querySelectorAll('.delivery-file-cards > *').length).toBe(2)
  const pictures = [...container.querySelectorAll<HTMLImageElement>('.delivery-images > img')]
  expect(pictures.map(({ alt, dataset }) => [alt, dataset.ref])).toEqual([
    ['Cat', 'ref-cat.png'],
    ['cat.png', 'ref-cat.png'],
  ])
})

test('a picture that was drawn anew under its old name is shown as it is now', async () => {
  const getDisplayUrl = vi.fn(async () => `${DOT}#${getDisplayUrl.mock.calls.length}`)
  const showPicture = async (updatedAt: string) => {
    const files = [{ ...file('cat.png'), updatedAt }]
    const reply = await showReply('![Cat](artifact:cat.png)', {
      files,
      resolver: { getDisplayUrl },
    })
    return () => reply.container.querySelector('img')?.src
  }
  const first = await showPicture('2026-01-01')
  await expect.poll(first).toMatch(/#1$/)
  await expect.poll(await showPicture('2026-01-01')).toMatch(/#1$/)
  await expect.poll(await showPicture('2026-01-02')).toMatch(/#2$/)
})

test('a card opens its file once at a time, and says when that failed', async () => {
  let refuse = (_error: Error) => {}
  const openFile = vi.fn(
    () =>
      new Promise<void>((_, reject) => {
        refuse = reject
      }),
  )
  const { getByRole } = await showReply('[Plan](artifact:plan.csv)', {
    files: [file('plan.csv')],
    openFile,
  })
  const card = getByRole('button', { name: 'Plan' })
  await card.click()
  await expect.element(card).toBeDisabled()
  expect(openFile.mock.calls).toMatchObject([[{ ref: 'ref-plan.csv', name: 'plan.csv' }]])
  refuse(new Error('gone'))
  await expect.element(card).toHaveTextContent("Couldn't open the file")
  await card.click()
  expect(openFile).toHaveBeenCalledTimes(2)
})

test.each([
  [6, 6, null],
  [7, 0, null],
  [45, 30, '15 more — see them in the workspace'],
])('a folder of %i files lists %i at first', async (count, listed, more) => {
  const { container, getByRole } = await showReply('[Notes](artifact:notes)', {
    files: folder('notes', count),
  })
  const head = getByRole('button', { name: `Notes ${count} files` })
  await expect.element(head).toBeVisible()
  if (more) await head.click()
  expect(container.querySelectorAll('.m-folder-card-file').length).toBe(listed)
  expect(container.querySelector('.m-folder-card-more')?.textContent ?? null).toBe(more)
})

test('each file of a folder that cannot be opened says so', async () => {
  const openFile = async ({ name }: { name: string }) => {
    if (name !== 'c.csv') throw new Error('gone')
  }
  const files = ['a', 'b', 'c'].map((name) => file(`notes/${name}.csv`))
  const { getByRole } = await showReply('[Notes](artifact:notes)', { files, openFile })
  for (const name of ['a', 'b', 'c']) {
    await getByRole('button', { name: `${name}.csv` }).click()
    if (name === 'c') continue
    await expect.element(getByRole('button', { name: `${name}.csv Couldn't open` })).toBeEnabled()
  }
  await expect.element(getByRole('button', { name: "a.csv Couldn't open" })).toBeVisible()
  await expect.element(getByRole('button', { name: 'c.csv 2.0 KB' })).toBeVisible()
})

test('a file that is not there yet is being made while the reply runs, and missing afterwards', async () => {
  const content = '[Plan](artifact:plan.csv)'
  const running = await showReply(content, { pending: true })
  await expect.element(running.getByText('Creating “Plan”…')).toBeVisible()
  await running.unmount()
  const ended = await showReply(content, {})
  await expect.element(ended.getByText('“Plan” does not exist')).toBeVisible()
  await ended.unmount()
  const loading = await showReply(content, { areListed: false })
  await expect.element(loading.getByText('Plan', { exact: true })).toBeVisible()
})

test('a film whose address has expired gets one new address', async () => {
  const resolveMediaUrl = vi.fn(async () => 'data:video/mp4;base64,AAAA')
  const { getByText } = await showReply('[Film](artifact:film.mp4)', {
    files: [file('film.mp4')],
    resolveMediaUrl,
  })
  await expect.element(getByText("Couldn't open the file")).toBeVisible()
  expect(resolveMediaUrl.mock.calls).toEqual([
    ['ref-film.mp4', { fresh: false }],
    ['ref-film.mp4', { fresh: true }],
  ])
})

test('a page in the text runs once it is asked for, in a frame without an origin', async () => {
  const { container, getByRole } = await showReply('```HTML\n<p>Hi</p>\n```', {})
  await expect.element(getByRole('button', { name: 'Load preview', exact: true })).toBeVisible()
  expect(container.querySelector('iframe')).toBeNull()
  await getByRole('button', { name: 'Tap to load preview' }).click()
  const frame = container.querySelector('iframe')
  expect(frame?.getAttribute('sandbox')).toBe('allow-scripts allow-forms allow-popups')
  expect(frame?.srcdoc).toContain('<p>Hi</p>')
  expect(frame?.dataset.wcLabel).toBe('html:<p>Hi</p>')
})

const PACK_HOST: PackHost = {
  sessionId: 'chat',
  reviewJobs: new Map(),
  loadText: async () => '---\ntitle: Rome in spring\n---\nFive days.',
  resolveMediaUrl: async () => '',
}

test('a folder with an index is a pack, which opens where it is linked', async () => {
  const { getByRole } = await showReply('[Trip](artifact:trip)\n\nsee [the trip](artifact:trip)', {
    files: [file('trip/_index.md'), file('trip/plan.txt')],
    pack: PACK_HOST,
  })
  await expect.element(getByRole('button', { name: 'Rome in spring' })).toBeVisible()
  await getByRole('button', { name: 'the trip' }).click()
  await expect.element(getByRole('dialog')).toHaveTextContent('Five days.')
})

test('of a pack whose index was linked as it was then, the pack opens while that is its index', async () => {
  const id = '1'.repeat(36)
  const index = { ...file('trip/_index.md'), id, updatedAt: '2026-01-01T00:00:00.000Z' }
  const snapshot = (digit: string, revisionMs: number): DeliverySnapshot => ({
    ref: `orbel://private/v1/chat/${id}/artifacts/${digit.repeat(36)}`,
    path: `/workspace/.orbel/snapshots/${id}/${revisionMs}/_index.md`,
  })
  const [now, before] = [snapshot('2', Date.parse(index.updatedAt)), snapshot('3', 5)]
  const { getByRole } = await showReply(`[Now](${now.ref})\n[Before](${before.ref})`, {
    files: [index, file('trip/plan.txt')],
    snapshots: [now, before],
    pack: { ...PACK_HOST, loadText: async () => 'Five days.' },
  })
  await expect.element(getByRole('button', { name: 'Now 1 file' })).toBeVisible()
  await expect.element(getByRole('button', { name: 'Before MD' })).toBeVisible()
})

test('without a workspace, links show their words and pictures their description', async () => {
  const { container } = await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <ChatMarkdown content="a [plan](artifact:plan.csv) ![cat](artifact:cat.png)" />
    </I18nProvider>,
  )
  await expect.poll(() => container.textContent).toBe('a plan cat')
})
