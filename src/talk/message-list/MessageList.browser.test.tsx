import type { ReactNode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { MessageList } from './MessageList'

const HEIGHT = 400
const ROW = 100

const requests = {
  bottomRequests: new Listeners(),
  messageRequests: new Listeners<string>(),
}

const messages = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, n) => ({ id: `m${from + n}` }) as ChatMessage)

interface ListProps {
  messages: ChatMessage[]
  listHeight?: number
  sessionId?: string
  /** The height of rows that are not as tall as the others. */
  heights?: Record<string, number>
  drawRow?: (message: ChatMessage) => ReactNode
  after?: ReactNode
  loadOlder?: () => void
}

const List = ({ sessionId = 'chat', heights = {}, listHeight = HEIGHT, ...props }: ListProps) => (
  <div style={{ display: 'grid', height: listHeight }}>
    <MessageList
      key={sessionId}
      requests={requests}
      sessionId={sessionId}
      drawRow={({ id }) => (
        <p key={id} data-message-id={id} style={{ height: heights[id] ?? ROW }}>
          {id} <input />
        </p>
      )}
      {...props}
    />
  </div>
)

const list = () => document.querySelector('.m-message-list')!
const rows = () => [...document.querySelectorAll<HTMLElement>('[data-message-id]')]
const topOf = (id: string) =>
  rows()
    .find((row) => row.dataset.messageId === id)!
    .getBoundingClientRect().top
const distanceToEnd = () => list().scrollHeight - list().scrollTop - list().clientHeight

/** As a user does: the list hears of it with the next frame. */
async function scrollTo(top: number): Promise<void> {
  const heard = new Promise((resolve) => {
    list().addEventListener('scroll', resolve, { once: true })
  })
  const before = list().scrollTop
  list().scrollTop = top
  if (list().scrollTop !== before) await heard
  await settled()
}
const scrollAboveEnd = (distance: number) =>
  scrollTo(list().scrollHeight - list().clientHeight - distance)

/** Longer than a flick upwards holds the list back. */
const settled = () => new Promise((resolve) => setTimeout(resolve, 200))

let chats = 0
/** Positions are remembered by chat. */
let sessionId = ''
beforeEach(() => {
  sessionId = `chat ${chats++}`
})

test.each([
  [79, 0],
  [80, 80 + 50],
])('%d px above the end, a reply that grows by 50 px leaves %d below', async (before, after) => {
  const props = { sessionId, messages: messages(0, 20) }
  const screen = await render(<List {...props} />)
  expect(distanceToEnd()).toBe(0)
  await scrollAboveEnd(before)
  await screen.rerender(<List {...props} heights={{ m19: ROW + 50 }} />)
  await settled()
  await expect.poll(distanceToEnd).toBe(after)
})

test('a chat with a few rows more than are drawn first stands at its end in every frame', async () => {
  await render(<List sessionId={sessionId} messages={messages(0, 17)} />)
  for (let frame = 0; frame < 5; frame++) {
    expect(distanceToEnd()).toBe(0)
    await new Promise(requestAnimationFrame)
  }
})

test('a list that becomes shorter by itself still follows', async () => {
  const props = { sessionId, messages: messages(0, 20) }
  const screen = await render(<List {...props} />)
  // As texts are drawn one after the other, between two frames.
  for (const shrinking of rows().slice(0, 5)) {
    shrinking.style.height = '40px'
    expect(distanceToEnd()).toBe(0)
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  await screen.rerender(<List {...props} heights={{ m19: ROW + 500 }} />)
  await settled()
  await expect.poll(distanceToEnd).toBe(0)
})

test.each([
  ['below a reply without words', HEIGHT - ROW],
  ['taller than the list', HEIGHT + ROW],
])('whoever answers a question %s still sees the end', async (_, height) => {
  const props = {
    sessionId,
    messages: messages(0, 20),
    drawRow: ({ id }: ChatMessage) => (
      <p key={id} data-message-id={id} style={{ height: ROW }}>
        <span style={{ position: 'absolute' }}>Orbel is typing</span>
      </p>
    ),
  }
  const question = <button type="button" style={{ display: 'block', height }} />
  const screen = await render(<List {...props} after={question} />)
  expect(distanceToEnd()).toBe(0)
  document.querySelector('button')!.click()
  await screen.rerender(<List {...props} />)
  await settled()
  expect(distanceToEnd()).toBe(0)
})

test('a list that is shorter for a moment, and then longer than before, still follows', async () => {
  await render(<List sessionId={sessionId} messages={messages(0, 20)} />)
  const row = rows().at(-1)!
  row.style.height = '0'
  // Looked at, it is laid out, and moved up by the browser.
  expect(distanceToEnd()).toBe(0)
  row.style.height = `${ROW + 200}px`
  list().dispatchEvent(new Event('scroll'))
  await settled()
  expect(distanceToEnd()).toBe(0)
})

test('a user who moves up is not pulled back by the text that streams in', async () => {
  const props = { sessionId, messages: messages(0, 20) }
  const screen = await render(<List {...props} />)
  for (let step = 1; step <= 4; step++) {
    list().scrollTop -= 30
    await new Promise(requestAnimationFrame)
    await screen.rerender(<List {...props} heights={{ m19: ROW + step }} />)
  }
  await settled()
  await expect.poll(distanceToEnd).toBe(4 * 30 + 4)
})

test('what is read stays in place when rows above it come, grow and shrink', async () => {
  const screen = await render(<List sessionId={sessionId} messages={messages(10, 30)} />)
  await scrollAboveEnd(1000)
  const top = topOf('m20')
  const all = { sessionId, messages: messages(0, 30) }
  await screen.rerender(<List {...all} />)
  expect(topOf('m20')).toBe(top)
  await screen.rerender(<List {...all} heights={{ m0: 500, m12: 20 }} />)
  await settled()
  await expect.poll(() => topOf('m20')).toBe(top)
})

test('a question of several screens stays in place when a row above it grows, and lets the list rest', async () => {
  let draws = 0
  const drawRow = (heights: Record<string, number> = {}) => {
    return ({ id }: ChatMessage) => {
      draws++
      return <p key={id} data-message-id={id} style={{ height: heights[id] ?? ROW }} />
    }
  }
  const question = <div style={{ height: 4 * HEIGHT }} />
  const props = { sessionId, messages: messages(0, 20), after: question }
  const screen = await render(<List {...props} drawRow={drawRow()} />)
  await scrollAboveEnd(HEIGHT)
  await screen.rerender(<List {...props} drawRow={drawRow({ m18: 500 })} />)
  await settled()
  expect(distanceToEnd()).toBe(HEIGHT)
  draws = 0
  await settled()
  expect(draws).toBe(0)
})

test('who reads in the middle of a reply goes on reading there when it becomes markdown', async () => {
  const numbers = Array.from({ length: 60 }, (_, n) => `No. ${n}`)
  const sameWords = 'This stands below every number.'
  const draw = (isFinished: boolean) => (
    <div style={{ display: 'grid', height: HEIGHT }}>
      <MessageList
        requests={requests}
        sessionId={sessionId}
        messages={messages(0, 1)}
        drawRow={({ id }) => (
          <article key={id} data-message-id={id}>
            {isFinished ? (
              <section>
                {numbers.map((number) => (
                  <h3 key={number}>
                    <b>{number}</b> {sameWords}
                  </h3>
                ))}
              </section>
            ) : (
              <div>
                {numbers.map((number) => (
                  <p key={number}>
                    ### **{number}** {sameWords}
                  </p>
                ))}
              </div>
            )}
          </article>
        )}
      />
    </div>
  )
  const placeOf = (text: string) =>
    [...document.querySelectorAll('p, h3')]
      .find(({ textContent }) => textContent.includes(text))!
      .getBoundingClientRect().top
  const screen = await render(draw(false))
  await scrollTo(list().scrollTop + placeOf('No. 30'))
  const top = placeOf('No. 30')
  await screen.rerender(draw(true))
  expect(placeOf('No. 30')).toBeCloseTo(top, 0)
})

test('the keyboard pushes up the end, and the field that it was opened for, nothing else', async () => {
  const props = { sessionId, messages: messages(0, 20) }
  const screen = await render(<List {...props} />)
  await screen.rerender(<List {...props} listHeight={150} />)
  await settled()
  await expect.poll(distanceToEnd).toBe(0)
  await screen.rerender(<List {...props} />)
  await settled()
  await expect.poll(distanceToEnd).toBe(0)

  await scrollAboveEnd(800)
  const top = topOf('m12')
  await screen.rerender(<List {...props} listHeight={150} />)
  await settled()
  await expect.poll(() => topOf('m12')).toBe(top)
  await screen.rerender(<List {...props} />)

  await scrollAboveEnd(0)
  const field = rows().at(-3)!.querySelector('input')!
  field.focus()
  await settled()
  await screen.rerender(<List {...props} listHeight={150} />)
  await settled()
  await screen.rerender(<List {...props} listHeight={150} heights={{ m19: ROW + 1 }} />)
  const { top: fieldTop, bottom: fieldBottom } = field.getBoundingClientRect()
  expect([fieldTop >= 0, fieldBottom <= 150]).toEqual([true, true])
})

test('a chat opens where it was left, unless a newer message came', async () => {
  const props = { sessionId, messages: messages(0, 100) }
  const screen = await render(<List {...props} />)
  await scrollAboveEnd(1030)
  const top = topOf('m90')

  await screen.rerender(<List sessionId="other" messages={messages(0, 20)} />)
  expect(distanceToEnd()).toBe(0)
  await screen.rerender(<List {...props} />)
  expect(topOf('m90')).toBe(top)

  await screen.rerender(<List sessionId="other" messages={messages(0, 20)} />)
  await screen.rerender(<List {...props} messages={messages(0, 101)} />)
  expect(distanceToEnd()).toBe(0)
})

test('a long message opens at the line where it was left, though most of it is not measured yet', async () => {
  const guessed = { contentVisibility: 'auto', containIntrinsicBlockSize: 'auto 50px' } as const
  const drawRow = ({ id }: ChatMessage) => (
    <div key={id} data-message-id={id}>
      {Array.from({ length: 60 }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they stay as they are
        <div key={index} style={guessed}>
          <p data-line={index} style={{ height: ROW }} />
        </div>
      ))}
    </div>
  )
  const props = { sessionId, messages: messages(0, 1), drawRow }
  const screen = await render(<List {...props} />)
  await scrollTo(0)
  await scrollAboveEnd(1030)
  const lineAtTop = () => {
    const { left, top } = list().getBoundingClientRect()
    const line = document.elementFromPoint(left + list().clientWidth / 2, top + 1)
    return [line?.getAttribute('data-line'), line?.getBoundingClientRect().top]
  }
  const before = lineAtTop()
  expect(before[0]).toBeTruthy()

  await screen.rerender(<List sessionId="other" messages={messages(0, 20)} />)
  await screen.rerender(<List {...props} />)
  await expect.poll(lineAtTop).toEqual(before)
})

test('however long the chat, few rows are drawn, none is missing in sight, and none jumps', async () => {
  const all = messages(0, 120)
  const heights = Object.fromEntries(all.map(({ id }, n) => [id, 40 + ((n * 37) % 11) * 30]))
  await render(<List sessionId={sessionId} messages={all} heights={heights} />)
  const inSight = () =>
    rows().filter((row) => {
      const { top, bottom } = row.getBoundingClientRect()
      return bottom > 0 && top < HEIGHT
    })
  const gapless = () => {
    const seen = inSight().map((row) => row.getBoundingClientRect())
    return (seen[0]?.top ?? 99) < 40 && (seen.at(-1)?.bottom ?? 0) > HEIGHT - 40
  }
  const jumped: string[] = []
  let most = 0
  const pass = async (step: number, isDone: () => boolean) => {
    while (!isDone()) {
      await expect.poll(gapless).toBe(true)
      const seen = inSight()
      // It stays in sight; what a flick has passed need not be there any more.
      const id = seen.at(step < 0 ? 0 : -1)!.dataset.messageId!
      const top = topOf(id)
      const from = list().scrollTop
      list().scrollTop += step
      const moved = from - list().scrollTop
      do await new Promise(requestAnimationFrame)
      while (!gapless())
      if (Math.abs(topOf(id) - top - moved) > 1) jumped.push(id)
      most = Math.max(most, rows().length)
    }
  }
  await pass(-350, () => list().scrollTop === 0)
  expect(rows()[0]?.dataset.messageId).toBe('m0')
  expect(topOf('m0')).toBeLessThan(40)
  await pass(350, () => distanceToEnd() < 1)
  expect(rows().at(-1)?.dataset.messageId).toBe('m119')
  expect(jumped).toEqual([])
  expect(most).toBeLessThan(50)
})

test('a message far away is shown when asked for, and so is the end', async () => {
  await render(<List sessionId={sessionId} messages={messages(0, 500)} />)
  requests.messageRequests.notify('m100')
  expect(topOf('m100')).toBe((HEIGHT - ROW) / 2)
  requests.messageRequests.notify('m102')
  await expect.poll(() => topOf('m102')).toBe((HEIGHT - ROW) / 2)
  requests.bottomRequests.notify()
  expect(distanceToEnd()).toBe(0)
  expect(rows().at(-1)?.dataset.messageId).toBe('m499')
})

test('a dragged scrollbar finds rows wherever it ends', async () => {
  await render(<List sessionId={sessionId} messages={messages(0, 500)} />)
  list().scrollTop = list().scrollHeight / 2
  await expect.poll(() => rows().some((row) => row.getBoundingClientRect().top < 100)).toBe(true)
  expect(rows()[0]?.dataset.messageId).toMatch(/^m2[0-9]{2}$/)
})

test('what the user types stays, however far the list is scrolled', async () => {
  await render(<List sessionId={sessionId} messages={messages(0, 100)} />)
  rows().at(-3)!.querySelector('input')!.value = 'Half an answer'
  for (let n = 0; n < 20; n++) {
    list().scrollTop -= 350
    await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
  }
  const typed = rows().map((row) => row.querySelector('input')!.value)
  expect(typed).toContain('Half an answer')
})

test('near the oldest message, the server is asked for older ones; those that come are drawn', async () => {
  let asked = 0
  const props = { sessionId, loadOlder: () => asked++ }
  const screen = await render(<List {...props} messages={messages(100, 120)} />)
  // Rows far from the end are let go of once they are measured: then the room above is known.
  await expect.poll(() => rows().length).toBeLessThan(10)
  await scrollTo(480)
  expect(asked).toBe(0)
  await scrollTo(470)
  await expect.poll(() => asked).toBeGreaterThan(0)
  await screen.rerender(<List {...props} messages={messages(0, 120)} />)
  list().scrollTop -= 300
  await expect.poll(() => rows()[0]?.dataset.messageId).not.toBe('m100')
})

test('who flicks to the oldest message gets older ones without another movement', async () => {
  let asked = 0
  const props = { sessionId, messages: messages(0, 60), loadOlder: () => asked++ }
  await render(<List {...props} />)
  while (rows()[0]?.dataset.messageId !== 'm0') {
    list().scrollTop = 0
    await new Promise(requestAnimationFrame)
  }
  await expect.poll(() => asked).toBeGreaterThan(0)
})

test('a message that cannot be drawn costs only itself, and that only until it can', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const odd = { ...messages(1, 2)[0]!, role: 'assistant', content: 'Some words' } as const
  const draw = (message: ChatMessage) => (
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <List
        messages={[...messages(0, 1), message, ...messages(2, 3)]}
        drawRow={({ id, content }) => {
          if (content === odd.content) throw new Error('odd')
          return <p data-message-id={id}>{`Drawn: ${id}`}</p>
        }}
      />
    </I18nProvider>
  )
  const screen = await render(draw(odd))
  const texts = () => rows().map((row) => row.textContent)
  expect(texts()).toEqual([
    'Drawn: m0',
    "This message can't be shown in full.Some words",
    'Drawn: m2',
  ])
  await screen.rerender(draw({ ...odd, content: 'Some words more' }))
  expect(texts()).toEqual(['Drawn: m0', 'Drawn: m1', 'Drawn: m2'])
})
