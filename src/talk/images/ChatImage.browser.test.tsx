import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { MessageImage } from '@/foundation/records/chat-records'
import { ChatImage } from './ChatImage'
import { setCachedDisplayUrl, trimDisplayUrlCache } from './display-url-cache'

const DOT =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const GOOD = `data:image/png;base64,${DOT}`
const BROKEN = 'data:image/png;base64,AAAA'

const stored = (ref: string): MessageImage => ({ ref, base64: '', mimeType: 'image/png' })
const resolverOf = (...urls: string[]) => {
  const getDisplayUrl = vi.fn(async () => urls.shift() ?? Promise.reject(new Error('offline')))
  return { getDisplayUrl }
}
const shownUrl = () => page.getByAltText('Attachment').element().getAttribute('src')

beforeEach(() => trimDisplayUrlCache(0))

test('an image that was shown before appears at once', async () => {
  setCachedDisplayUrl('seen', GOOD)
  const resolver = resolverOf()
  await render(<ChatImage image={stored('seen')} resolver={resolver} />)
  expect(shownUrl()).toBe(GOOD)
  expect(resolver.getDisplayUrl).not.toHaveBeenCalled()
})

test('an outdated URL is replaced once', async () => {
  setCachedDisplayUrl('moved', BROKEN)
  const resolver = resolverOf(GOOD)
  await render(<ChatImage image={stored('moved')} resolver={resolver} />)
  await expect.poll(() => shownUrl()).toBe(GOOD)
})

test('an image that stays broken is told, not asked for again and again', async () => {
  const resolver = resolverOf(BROKEN, `${BROKEN}#fresh`, GOOD)
  await render(<ChatImage image={stored('broken')} resolver={resolver} failedLabel="Broken" />)
  await expect.element(page.getByRole('img', { name: 'Broken' })).toBeVisible()
  expect(resolver.getDisplayUrl).toHaveBeenCalledTimes(2)
})

test('a photo that was sent from here stays in sight while the server takes it over', async () => {
  let answer = (_url: string) => {}
  const slow = { getDisplayUrl: () => new Promise<string>((resolve) => (answer = resolve)) }
  const sent = { base64: DOT, mimeType: 'image/png' }
  const view = await render(<ChatImage image={sent} resolver={slow} />)
  await view.rerender(<ChatImage image={stored('taken-over')} resolver={slow} />)
  expect(shownUrl()).toBe(GOOD)
  const elsewhere = `${GOOD}#server`
  answer(elsewhere)
  await expect.poll(() => shownUrl()).toBe(elsewhere)
})

test('and remains there when the server does not have it', async () => {
  const resolver = resolverOf(BROKEN, `${BROKEN}#fresh`, GOOD)
  const view = await render(
    <ChatImage image={{ base64: DOT, mimeType: 'image/png' }} resolver={resolver} />,
  )
  await view.rerender(<ChatImage image={stored('never-arrived')} resolver={resolver} />)
  await expect.poll(() => resolver.getDisplayUrl).toHaveBeenCalledTimes(2)
  // The second URL is tried before it counts as broken, too.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect.poll(() => shownUrl()).toBe(GOOD)
  expect(resolver.getDisplayUrl).toHaveBeenCalledTimes(2)
})

test('a later answer for another image is not shown', async () => {
  let answer = (_url: string) => {}
  const slow = { getDisplayUrl: () => new Promise<string>((resolve) => (answer = resolve)) }
  const view = await render(<ChatImage image={stored('first')} resolver={slow} />)
  setCachedDisplayUrl('second', GOOD)
  await view.rerender(<ChatImage image={stored('second')} resolver={slow} />)
  answer(BROKEN)
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(shownUrl()).toBe(GOOD)
})

test('without a way to find it, the failure is told', async () => {
  await render(<ChatImage image={stored('lost')} resolver={resolverOf()} failedLabel="Lost" />)
  await expect.element(page.getByRole('img', { name: 'Lost' })).toBeVisible()
})
