import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import '@/foundation/styles/index.css'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import type { PackHost } from '../host'
import { withPackCsp } from '../items/PackItemMedia'
import { PackViewer } from './PackViewer'

const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><rect width="40" height="30"/></svg>',
)}`

let chats = 0
let sessionId = ''
beforeEach(() => {
  sessionId = `chat-${++chats}`
})

const fileOf = (path: string, updatedAt = '1'): TurnArtifact => ({
  id: path,
  path: `art/${path}`,
  ref: `${sessionId}/${path}`,
  mimeType: '',
  bytes: 1,
  source: 'agent',
  createdAt: updatedAt,
  updatedAt,
})

const indexOf = (header: string) => `---\ntitle: Postcards\nkind: artboard\n${header}\n---\nLook!`

interface Shown extends Partial<PackHost> {
  texts?: Record<string, string>
  files?: TurnArtifact[]
}

async function showPack({ texts = {}, files = [], ...members }: Shown) {
  const host: PackHost = {
    sessionId,
    reviewJobs: new Map(),
    loadText: async (ref) => texts[ref.slice(sessionId.length + 1)] ?? '',
    resolveMediaUrl: vi.fn(async () => PICTURE),
    ...members,
  }
  const onClose = vi.fn()
  const draw = (artifacts: TurnArtifact[]) => (
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <PackViewer host={host} indexPath="art/_index.md" artifacts={artifacts} onClose={onClose} />
    </I18nProvider>
  )
  const all = [...Object.keys(texts).map((path) => fileOf(path)), ...files]
  const { rerender, unmount } = await render(draw(all))
  const update = (artifacts: TurnArtifact[]) => rerender(draw(artifacts))
  return { host, onClose, update, unmount, all }
}

const position = (text: string) =>
  expect.element(page.getByText(text, { exact: true })).toBeVisible()
const button = (name: string) => page.getByRole('button', { name, exact: true })
const commentBox = () => page.getByRole('textbox')

function swipe(dx: number, dy: number) {
  const target = document.querySelector('.m-pack-media')!
  const touch = (x: number, y: number) =>
    new Touch({ identifier: 1, target, clientX: 200 + x, clientY: 200 + y })
  const start = touch(0, 0)
  const end = touch(dx, dy)
  const shared = { bubbles: true }
  target.dispatchEvent(
    new TouchEvent('touchstart', { ...shared, touches: [start], changedTouches: [start] }),
  )
  target.dispatchEvent(new TouchEvent('touchend', { ...shared, changedTouches: [end] }))
}

test('leafs by key and swipe, but not while the user types or looks closely', async () => {
  const { onClose } = await showPack({
    texts: { '_index.md': indexOf('layout: sequence') },
    files: ['1.png', '2.png', '3.png'].map((name) => fileOf(name)),
    postComments: async () => ({}),
  })
  await position('1 / 3')
  await userEvent.keyboard('{ArrowUp}{ArrowDown}')
  await position('2 / 3')
  await page.getByText('Sheet', { exact: true }).click()
  await userEvent.keyboard('{ArrowRight}')
  await position('3 / 3')
  await userEvent.keyboard('k')
  await position('2 / 3')
  swipe(-60, 45)
  await position('2 / 3')
  swipe(-60, 30)
  await position('3 / 3')
  swipe(60, 0)
  await position('2 / 3')

  await button('Comments').click()
  await commentBox().fill('')
  await userEvent.keyboard('jj')
  await expect.element(commentBox()).toHaveValue('jj')
  await position('2 / 3')
  await button('Comments').click()

  await button('2').click()
  await userEvent.keyboard('{ArrowDown}{Escape}')
  expect(onClose).not.toHaveBeenCalled()
  await position('2 / 3')
  await userEvent.keyboard('{Escape}')
  expect(onClose).toHaveBeenCalledOnce()
})

test('who leafs by a button keeps it under the finger', async () => {
  await showPack({
    texts: { '_index.md': indexOf('layout: sequence') },
    files: ['1.png', '2.png', '3.png'].map((name) => fileOf(name)),
  })
  const next = button('Next').element()
  await userEvent.click(next)
  await position('2 / 3')
  await userEvent.click(next)
  await position('3 / 3')
})

test('the grid asks only for pictures that come near, and anew for those that changed', async () => {
  const many = Array.from({ length: 60 }, (_, index) => fileOf(`${index + 1}.png`))
  const { host, update, all } = await showPack({
    texts: { '_index.md': indexOf('layout: gallery') },
    files: many,
  })
  const asked = vi.mocked(host.resolveMediaUrl)
  await expect.poll(() => asked).toHaveBeenCalledWith(many[0]?.ref, { fresh: false })
  expect(asked.mock.calls.length).toBeLessThan(40)

  await update(all.map((file) => (file === many[0] ? { ...file, updatedAt: '2' } : file)))
  await expect.poll(() => asked).toHaveBeenLastCalledWith(many[0]?.ref, { fresh: true })
})

test('a newer pack is browsed, and says why', async () => {
  await showPack({ texts: { '_index.md': indexOf('spec: 2\nlayout: gallery') } })
  await expect.element(page.getByText(/newer format \(version 2\)/)).toBeVisible()
  await expect.element(page.getByText('This pack has no files yet.')).toBeVisible()
  expect(page.getByRole('radiogroup').elements()).toEqual([])
})

test('comments outlive the viewer, and go out with what is still being typed', async () => {
  const pack = {
    texts: { '_index.md': indexOf('layout: sequence') },
    files: [fileOf('sub/1.png')],
    postComments: vi.fn(async () => ({ appended: '' })),
    onDraft: vi.fn(),
  }
  const first = await showPack(pack)
  await button('Comments').click()
  await commentBox().fill('Warmer')
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await commentBox().fill('More of it')
  await userEvent.keyboard('{Escape}')
  expect(first.onClose).not.toHaveBeenCalled()
  await first.unmount()

  const { onClose } = await showPack(pack)
  await button('Comments').click()
  await expect.element(page.getByText('Warmer')).toBeVisible()
  await page.getByText('Whole pack').click()
  await button('Hand to Orbel').click()
  await expect.poll(() => onClose).toHaveBeenCalled()
  expect(pack.postComments).toHaveBeenCalledExactlyOnceWith('art', [
    { file: 'sub/1.png', text: 'Warmer' },
    { text: 'More of it' },
  ])
  expect(pack.onDraft).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/2 comment.*Postcards.*art\/_comments\.md/),
  )
})

test('a waiting job learns of every comment, also when telling it fails at first', async () => {
  const postComments = vi
    .fn<NonNullable<PackHost['postComments']>>()
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    .mockResolvedValue({ appended: '## Ann\n\nWarmer' })
  const resumeJob = vi
    .fn<NonNullable<PackHost['resumeJob']>>()
    .mockRejectedValueOnce(new Error('Busy'))
    .mockResolvedValue()
  await showPack({
    texts: { '_index.md': indexOf('') },
    reviewJobs: new Map([['art', { jobId: 'job' }]]),
    postComments,
    resumeJob,
  })
  await button('Comments').click()
  await commentBox().fill('Warmer')
  const goOn = button('Continue the job')
  await goOn.click()
  await expect.element(page.getByText("Couldn't save: Network unavailable")).toBeVisible()
  await expect.element(commentBox()).toHaveValue('Warmer')

  await goOn.click()
  await expect.element(page.getByText("Couldn't save: Busy")).toBeVisible()
  await goOn.click()
  await expect.element(page.getByText('Handed to the job.')).toBeVisible()
  expect(postComments).toHaveBeenCalledTimes(2)
  expect(resumeJob).toHaveBeenLastCalledWith('job', expect.stringContaining('## Ann\n\nWarmer'))

  await goOn.click()
  await expect
    .poll(() => resumeJob)
    .toHaveBeenLastCalledWith('job', expect.stringContaining('no new comments'))
})

test('texts show HTML as it was written, and emphasis in Chinese too', async () => {
  await showPack({ texts: { '_index.md': '**注意：**用<b>粗体</b>' } })
  await expect.element(page.getByText('注意：用<b>粗体</b>')).toBeVisible()
})

test('no page of a pack can slip past the policy', () => {
  const page =
    '<!-- <head> --><!doctype html><html lang="en"><head><script>1</script></head></html>'
  const parsed = new DOMParser().parseFromString(withPackCsp(page), 'text/html')
  expect(parsed.head.firstElementChild?.getAttribute('http-equiv')).toBe('Content-Security-Policy')
  expect([parsed.compatMode, parsed.documentElement.lang]).toEqual(['CSS1Compat', 'en'])
})
