import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { ChatMarkdown } from './ChatMarkdown'

/** Draws a text as a message and gives the block that holds it. */
async function draw(content: string, props = {}): Promise<HTMLElement> {
  const { container } = await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <ChatMarkdown content={content} {...props} />
    </I18nProvider>,
  )
  const block = container.querySelector<HTMLElement>('.m-chat-markdown')!
  await expect.poll(() => block.querySelectorAll('.is-waiting').length).toBe(0)
  return block
}

test.each([
  ['raw bold tags', 'a <b>word</b>', '<p>a word</p>'],
  ['a raw line break', 'a<BR/>b', '<p>a<br>b</p>'],
  [
    'a tag that is asked about',
    'Centre a `<div>` or a <div>?',
    '<p>Centre a <code class="m-inline-code">&lt;div&gt;</code> or a &lt;div&gt;?</p>',
  ],
  ['a block of HTML', '<div>\n<b>a</b>\n</div>', '<p>&lt;div&gt;<br>a<br>&lt;/div&gt;</p>'],
  ['a bold tag that nothing closes', 'the <b> tag', '<p>the &lt;b&gt; tag</p>'],
  [
    'what looks like a tag',
    'Set<string>, ssh <my-host>',
    '<p>Set&lt;string&gt;, ssh &lt;my-host&gt;</p>',
  ],
  ['a comparison', 'a<b and b>c', '<p>a&lt;b and b&gt;c</p>'],
  ['a line end', 'a\n**b**', '<p>a<br>\n<strong>b</strong></p>'],
  ['a script link', '[a](javascript:alert%281%29)', '<p>a</p>'],
  ['a link to a name', '[a](README.md)', '<p>a</p>'],
  ['a one-line fence', '```\nx\n```', '<pre class="m-code-block"><code>x\n</code></pre>'],
  ['inline code', '`x`', '<p><code class="m-inline-code">x</code></p>'],
  [
    'a web link',
    '<https://a.example>',
    '<p><a href="https://a.example" target="_blank" rel="noopener noreferrer">https://a.example</a></p>',
  ],
  ['a range', '3~5天，10~20元', '<p>3~5天，10~20元</p>'],
])('%s', async (_what, content, html) => {
  const block = await draw(content)
  expect(block.querySelector('.m-markdown-piece')?.innerHTML).toBe(html)
})

test('formulas are typeset, and a broken one is shown in place', async () => {
  const block = await draw('$x^2$ and $\\frac{1}{$ and\n\n$$ y $$\n\nthe end')
  await expect.poll(() => block.querySelectorAll('.katex').length).toBe(2)
  expect(block.querySelector('.katex-display')).not.toBeNull()
  expect(block.querySelector('.katex-error')?.textContent).toContain('\\frac{1}{')
  expect(block.textContent).toContain('the end')
})

test.each([
  ['a formula', '$x$', '.katex'],
  ['a note', '[[笔记]]', '[role=button]'],
])('no line begins with the full stop behind %s', async (_what, name, selector) => {
  const lines = Array.from({ length: 24 }, (_, count) => `${'字'.repeat(count)}${name}。`)
  const block = await draw(lines.join('\n\n'))
  await expect.poll(() => block.querySelectorAll(selector).length).toBe(lines.length)
  const beginsLine = [...block.querySelectorAll('p')].map((paragraph) => {
    const mark = document.createRange()
    mark.selectNodeContents(paragraph.lastChild!)
    return mark.getBoundingClientRect().left === paragraph.getBoundingClientRect().left
  })
  expect(beginsLine).not.toContain(true)
})

test('a picture from the web waits for a tap, and a note is no picture', async () => {
  const address = 'https://pictures.example/a.png?words=of-another-chat'
  const block = await draw(`![A plan](${address}) ![[Salaries 2026.png]] ![x](javascript:1)`)
  expect(block.querySelector('img')).toBeNull()
  const [picture, note] = block.querySelectorAll<HTMLElement>('[role=button]')
  expect(picture?.textContent).toBe('A plan (show the picture from pictures.example)')
  expect(note?.textContent).toBe('Salaries 2026.png')
  picture?.click()
  await expect.poll(() => block.querySelector('img')?.src).toBe(address)
  expect(block.querySelector('img')?.referrerPolicy).toBe('no-referrer')
})

test('a picture whose address is still to be filled in is its description', async () => {
  const block = await draw(
    'Add ![Logo](https://[your-domain]/logo.png) ![Badge](http://host:port/)',
  )
  expect(block.textContent).toBe('Add Logo Badge')
})

test('links of the app open inside it', async () => {
  const onWikilinkClick = vi.fn()
  const opened: unknown[] = []
  const note = (event: Event) => opened.push((event as CustomEvent).detail)
  document.addEventListener('orbel:request-open-miniprog', note)
  document.addEventListener('orbel:ask-butler', note)

  const block = await draw(
    '[[Plans#Budget|the budget]] [trip](vault/Trips/My%20trip.md) [list](vault/To do (1).md) [app](orbel://miniprog/my-app) [ask](orbel://butler/ask?q=Why)',
    { onWikilinkClick },
  )
  for (const link of block.querySelectorAll<HTMLElement>('a, [role=button]')) link.click()

  expect(onWikilinkClick.mock.calls).toEqual([['Plans'], ['Trips/My trip.md'], ['To do (1).md']])
  expect(opened).toEqual([{ pkg: 'my-app' }, { question: 'Why' }])
})

test('keys reach what scrolls sideways, and stop at nothing that fits', async () => {
  const row = (word: string) => `|${`${word}|`.repeat(9)}\n`
  const wide = row('Figures') + row('-') + row('1,234,567')
  const code = (text: string) => `\`\`\`\n${text}\n\`\`\``
  const sum = `$$ ${'x + '.repeat(80)} y $$`
  const fits = `${code('short')}\n\n|A table|that fits into any wide enough window|\n|-|-|\n|a|b|`
  const block = await draw([fits, wide, code('long '.repeat(80)), sum].join('\n\n'))
  block.style.width = '700px'
  const stops = () => Array.from(block.querySelectorAll('[tabindex]'), ({ className }) => className)
  await expect.poll(stops).toEqual(['m-markdown-table', 'm-code-block', 'katex-display'])

  await userEvent.keyboard('{Tab}{ArrowRight}')
  await expect.poll(() => block.querySelector(':focus')?.scrollLeft).toBeGreaterThan(0)
})

test('a swipe belongs to code that scrolls sideways, and to the screen over any other', async () => {
  const block = await draw(`\`\`\`\n${'long '.repeat(200)}\n\`\`\`\n\n\`\`\`\nshort\n\`\`\``)
  const owners = [...block.querySelectorAll('code')].map((code) => {
    code.dispatchEvent(new Event('touchstart', { bubbles: true }))
    return code.closest('[data-swipe-owner]')
  })
  expect(owners).toEqual([block.querySelector('pre'), null])
})

/** What stands in the first frame that shows any of a text. */
async function firstFrameOf(text: ReactNode): Promise<Element> {
  let shown: Node | undefined
  requestAnimationFrame(function look() {
    shown = document.querySelector('.m-chat-markdown')?.cloneNode(true)
    if (!shown) requestAnimationFrame(look)
  })
  await render(text)
  return vi.waitUntil(() => shown as Element, 25_000)
}

test('a long text shows what is in sight at once, and all of it soon', async () => {
  const chapter = (index: number) => `## Chapter ${index}\n\n${'Some **words** here. '.repeat(60)}`
  const content = Array.from({ length: 80 }, (_, index) => chapter(index)).join('\n\n')
  const chapters = (place: ParentNode) => place.querySelectorAll('h2')

  const atFirst = chapters(await firstFrameOf(<ChatMarkdown content={content} />))
  expect(atFirst[0]?.textContent).toBe('Chapter 0')
  expect(atFirst.length).toBeLessThan(80)
  await expect.poll(() => chapters(document).length).toBe(80)
})

test('a text in a bubble is drawn before the first frame', async () => {
  const bubble = await firstFrameOf(
    <div style={{ width: 'fit-content' }}>
      <ChatMarkdown content="**Hi**" />
    </div>,
  )
  expect(bubble.querySelector('p')?.innerHTML).toBe('<strong>Hi</strong>')
})

test.each([
  ['lists', (depth: number) => `${'  '.repeat(depth)}- word`],
  ['quotes', (depth: number) => `${'> '.repeat(depth + 1)}word\n`],
])('%s within one another leave half of the width for their words', async (_what, line) => {
  const text = Array.from({ length: 20 }, (_, depth) => line(depth)).join('\n')
  const block = await draw(text)
  const innermost = [...block.querySelectorAll('li, blockquote')].at(-1)
  expect(innermost?.textContent?.trim()).toBe('word')
  expect(innermost?.clientWidth).toBeGreaterThan(block.clientWidth / 2)
})

const HOSTILE = {
  scripts: '<script>window.hacked = 1</script><img src=x onerror="window.hacked = 1">',
  frames: '<iframe src="javascript:parent.hacked = 1"></iframe>',
  'a link with a handler': '[a](https://a.example "x\\" onclick=\\"window.hacked = 1")',
  'a formula with a link': '$\\href{javascript:window.hacked=1}{x}$',
  'a link to a place without a name': '[a](#%E0%A4)',
  'quotes without end': '>'.repeat(20_000),
  'lists without end': '- '.repeat(20_000),
  'emphasis without end': '**a'.repeat(20_000),
  'links without end': '[a]('.repeat(20_000),
  'a huge table': `|a|b|\n|-|-|\n${'|c|d|\n'.repeat(10_000)}`,
  'a line without end': 'x'.repeat(200_000),
}

test.each(Object.entries(HOSTILE))('%s: no harm is done', async (_what, content) => {
  const block = await draw(content)
  for (const link of block.querySelectorAll('a')) {
    // A page that opened would leave this one without frames.
    link.addEventListener('click', (event) => /^http/.test(link.href) && event.preventDefault())
    link.click()
  }
  expect(block.querySelector('script, iframe, [onerror], [onclick]')).toBeNull()
  expect(window).not.toHaveProperty('hacked')
})

test('where a link cannot be drawn, its paragraph is shown as it was written', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const canParse = vi.spyOn(URL, 'canParse').mockImplementation(() => {
    throw new TypeError('URL.canParse is not a function')
  })
  const block = await draw(`A **bold** word\n\n${'Filler. '.repeat(200)}\n\n[a](https://a.example)`)
  canParse.mockRestore()
  expect(block.querySelector('strong')?.textContent).toBe('bold')
  expect(block.textContent).toContain('[a](https://a.example)')
})

test.each(['> ', '- ', '1. '])(
  '%j within itself 2,000 times is shown as it was written',
  async (mark) => {
    const text = `${mark.repeat(2000)}x`
    expect((await draw(text)).textContent).toBe(text)
  },
)
