import type { Page, Route } from '@playwright/test'
import { button, expect, signIn, test, write } from './orbel-app'

type Json = Record<string, unknown>
/** Of a listing or a transcript. */
type Answer = Record<'sessions' | 'messages', Json[]>

const ODD_VALUES = [null, 7, {}, [null]]

/** Copies of a record, in each of which one field, at any depth, holds something odd. */
function spoiltCopies(record: Json): Json[] {
  return Object.entries(record).flatMap(([name, field]) => {
    const spoil = (value: unknown) => ({ ...record, [name]: value })
    const copies = ODD_VALUES.map(spoil)
    const inner = Array.isArray(field) ? field[0] : field
    if (typeof inner !== 'object' || inner === null) return copies
    const deeper = spoiltCopies(inner as Json)
    return [...copies, ...deeper.map((copy) => spoil(Array.isArray(field) ? [copy] : copy))]
  })
}

/** Copies of some records as records of their own, before all the healthy ones. */
function withSpoiltCopies(records: Json[], spoilt: Json[]): Json[] {
  const copies = spoilt.flatMap((record) => {
    const { id, ...fields } = record
    return spoiltCopies(fields).map((copy, index) => ({ id: `${id}~${index}`, ...copy }))
  })
  return [...copies, ...records]
}

/** The server knows only the record that a copy was made of. */
async function spoil(route: Route, change: (answer: Answer) => Json): Promise<void> {
  const response = await route.fetch({ url: route.request().url().replace(/~\d+/, '') })
  await route.fulfill({ response, json: change(await response.json()) })
}

/** Moves the messages through the screen from the last to the first, so that all are drawn. */
async function drawAllMessages(page: Page): Promise<void> {
  const list = page.locator('.m-message-list')
  for (;;) {
    const isAtTop = await list.evaluate((element) => {
      const before = element.scrollTop
      element.scrollTop -= element.clientHeight
      return element.scrollTop === before
    })
    if (isAtTop) return
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(drawn)))
  }
}

test('answers that hold odd values spoil neither the chats nor the file that keeps them', async ({
  page,
}) => {
  test.slow()
  const errors: Error[] = []
  page.on('pageerror', (error) => errors.push(error))
  await signIn(page)
  await button(page, 'New chat').first().tap()
  await write(page, '/play tools')
  await expect(page.getByRole('main')).toContainText('All done.')
  await write(page, '/play ask')
  await page.getByText('Along the river').tap()
  await page.getByText('A swim in the lake').tap()
  await button(page, 'Continue').tap()
  await expect(button(page, 'Stop generation')).toBeHidden()

  await page.route('**/api/chat/sessions?page=*', (route) =>
    spoil(route, ({ sessions, ...list }) => ({
      ...list,
      sessions: [null, ...withSpoiltCopies(sessions, sessions.slice(0, 1))],
    })),
  )
  await page.route('**/api/chat/sessions/*/changes?*', (route) => route.fulfill({ status: 404 }))
  await page.route('**/api/chat/sessions/*?window=tail*', (route) =>
    spoil(route, ({ messages, ...chat }) => ({
      ...chat,
      id: route.request().url().split(/[/?]/).at(-2),
      messages: withSpoiltCopies(
        messages,
        messages.filter(({ role }) => role === 'assistant'),
      ),
    })),
  )
  const openChat = async () => {
    await page.reload()
    await page.locator('.m-session-row', { hasText: '/play tools' }).first().tap()
    await expect(page.locator('.m-message-list')).toContainText('Two things are for you to decide.')
  }
  const expectNoFault = async () => {
    await expect(page.getByText('This screen stopped working.')).toBeHidden()
    expect(errors).toEqual([])
  }
  await openChat()
  await drawAllMessages(page)
  await expectNoFault()
  await page.route('**/api/**', (route) => route.abort())
  await openChat()
  await expectNoFault()
})
