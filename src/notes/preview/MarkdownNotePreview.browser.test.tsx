import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { VAULT_LONG_PRESS_MS } from '../long-press'
import { MarkdownNotePreview } from './MarkdownNotePreview'

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='

afterEach(() => vi.useRealTimers())

test('draws quotes that begin with a type as callouts, which fold', async () => {
  const { container, getByRole, getByText } = await render(
    <MarkdownNotePreview
      content={[
        '> [!Tip]- **Later** today\n> Bring water.\n>\n> - and bread',
        '>  [!custom-box] Area $x^2$',
        `> [!note]\n> ![a](${PIXEL})`,
        '> [!two words] no\n> plain',
      ].join('\n\ntext\n\n')}
    />,
  )
  const toggle = getByRole('button', { name: 'Later today' })
  await expect.element(toggle).toHaveAttribute('aria-expanded', 'false')
  await expect.element(getByRole('listitem')).not.toBeInTheDocument()
  await toggle.click()
  expect(container.querySelector('.vault-callout-tip .vault-callout-body')?.textContent).toMatch(
    /^Bring water\.\s*and bread\s*$/,
  )

  await expect.element(getByText('Area x^2', { exact: true })).toBeInTheDocument()
  const callouts = [...container.querySelectorAll<HTMLElement>('.vault-callout')]
  expect(callouts.map(({ dataset }) => dataset.callout)).toEqual(['tip', 'custom-box', 'note'])
  expect(callouts[1]?.querySelector('.vault-callout-body')).toBeNull()
  expect(callouts[2]?.querySelector('img')).not.toBeNull()
  expect(container.querySelector('blockquote')?.textContent).toContain('[!two words] no')
})

test.each([
  ['tags: [a]', 'Hello'],
  ['A thought', 'A thoughtHello'],
])('of %j between lines at the top, shows what is text', async (top, shown) => {
  const { container } = await render(<MarkdownNotePreview content={`---\n${top}\n---\n\nHello`} />)
  await expect.poll(() => container.textContent?.replaceAll('\n', '')).toBe(shown)
})

test('asks the host for embeds and files of the vault, and for nothing else', async () => {
  const mediaResolver = vi.fn(async (source: string) => (source === 'a b.png' ? PIXEL : null))
  const content = `![[a b.png|90]] ![[clip.mp4]] ![x](gone.png) ![y](${PIXEL}) ![z](https://a.example/z.png)`
  const { container, getByText } = await render(
    <MarkdownNotePreview
      content={content}
      mediaResolver={mediaResolver}
      onImageLongPress={vi.fn()}
    />,
  )
  await expect.element(getByText('Loading a b.png...')).not.toBeInTheDocument()

  const media = [...container.querySelectorAll('img, video')]
  expect(media.map((element) => [element.localName, element.getAttribute('src')])).toEqual([
    ['img', PIXEL],
    ['video', 'clip.mp4'],
    ['img', 'gone.png'],
    ['img', PIXEL],
    ['img', 'https://a.example/z.png'],
  ])
  expect(media.map((element) => element.getAttribute('width')).filter(Boolean)).toEqual(['90'])
  expect(mediaResolver.mock.calls).toEqual([['a b.png'], ['clip.mp4'], ['gone.png']])
})

test('opens notes, headings and files that a note names, and finds pictures by the names they have', async () => {
  const onWikilinkClick = vi.fn()
  const mediaResolver = vi.fn(async () => PIXEL)
  const { getByRole } = await render(
    <MarkdownNotePreview
      content="[[#The end|below]] [[#Top\|above]] `[[#code]]` ![[Other note]] [guide](a/My%20guide.md#Top) ![](pics/湖 1.png) ![](%E6%B9%96.png)"
      mediaResolver={mediaResolver}
      onWikilinkClick={onWikilinkClick}
    />,
  )
  await getByRole('button', { name: 'below' }).click()
  await getByRole('button', { name: 'above' }).click()
  await getByRole('button', { name: 'Other note' }).click()
  await getByRole('button', { name: 'guide' }).click()
  expect(onWikilinkClick.mock.calls.flat()).toEqual([
    '#The end',
    '#Top',
    'Other note',
    'a/My%20guide.md#Top',
  ])
  expect(mediaResolver.mock.calls).toEqual([['pics/湖 1.png'], ['湖.png']])
})

test('shows the description of files of the vault where nobody can find them', async () => {
  const { container } = await render(
    <MarkdownNotePreview content={`![[a.png]], ![a plan](b.png) and ![y](${PIXEL})`} />,
  )
  await expect.poll(() => container.textContent).toBe('a.png, a plan and ')
  expect(container.querySelectorAll('img').length).toBe(1)
})

test('a finger that rests on a picture tells its source once; one that moves does not', async () => {
  const onImageLongPress = vi.fn()
  const { getByRole } = await render(
    <MarkdownNotePreview content={`![a](${PIXEL})`} onImageLongPress={onImageLongPress} />,
  )
  const picture = await getByRole('img').element()
  const send = (type: string, y = 0) =>
    picture.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, clientY: y }))

  vi.useFakeTimers()
  send('pointerdown')
  send('pointermove', 20)
  vi.advanceTimersByTime(VAULT_LONG_PRESS_MS)
  expect(onImageLongPress).not.toHaveBeenCalled()

  send('pointerdown')
  vi.advanceTimersByTime(VAULT_LONG_PRESS_MS)
  send('contextmenu')
  expect(onImageLongPress.mock.calls).toEqual([[PIXEL]])
})
