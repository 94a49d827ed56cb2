import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { afterNextFrame } from './after-next-frame'
import { useQuestionGuard } from './use-question-guard'
import { useStrayTapGuard } from './use-stray-tap-guard'

const SEEN_AT = 10_000

beforeEach(() => {
  vi.spyOn(performance, 'now').mockReturnValue(SEEN_AT)
})
afterEach(() => vi.restoreAllMocks())

const nextFrame = () => new Promise<void>(afterNextFrame)

/** Sends an event that happened at a time of its own, however long the page took to get to it. */
function send(event: Event, at: number): void {
  Object.defineProperty(event, 'timeStamp', { value: at })
  document.querySelector('button')?.dispatchEvent(event)
}

function tap(at: number, heardAt = at): void {
  send(new PointerEvent('pointerdown', { bubbles: true }), at)
  const { left = 0, top = 0 } = document.querySelector('button')?.getBoundingClientRect() ?? {}
  const place = { clientX: left + 5, clientY: top + 5 }
  send(new MouseEvent('click', { bubbles: true, detail: 1, ...place }), heardAt)
}

const pressKey = (at: number) => send(new MouseEvent('click', { bubbles: true }), at)

/** Says whether the key was ignored. */
function type(key: string, at: number): boolean {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  send(event, at)
  return event.defaultPrevented
}

/** The keys went to a frame until now. */
function leaveFrame(at: number): void {
  vi.mocked(performance.now).mockReturnValue(at)
  window.dispatchEvent(new FocusEvent('focus'))
}

/** A key that goes nowhere. */
function typeInVain(key: string, at: number, held: KeyboardEventInit = {}): void {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, ...held })
  Object.defineProperty(event, 'timeStamp', { value: at })
  document.body.dispatchEvent(event)
}

const Question = ({ onAllow }: { onAllow: () => void }) => (
  <div role="alertdialog" {...useQuestionGuard()}>
    <button type="button" onClick={onAllow}>
      Allow
    </button>
  </div>
)

function Composer({ onStop }: { onStop: () => void }) {
  const [isRunning, setIsRunning] = useState(false)
  return (
    <div role="presentation" onClickCapture={useStrayTapGuard()}>
      {isRunning ? (
        <button key="stop" type="button" onClick={onStop}>
          Stop
        </button>
      ) : (
        <button key="send" type="button" onClick={() => setIsRunning(true)}>
          Send
        </button>
      )}
    </div>
  )
}

test('quick taps answer no question that appears beneath them, one after a pause does', async () => {
  const onAllow = vi.fn()
  await render(<Question onAllow={onAllow} />)
  tap(SEEN_AT + 5000)
  await nextFrame()
  for (let at = SEEN_AT - 100; at < SEEN_AT + 4000; at += 220) tap(at)
  // The page was busy: the finger came down long before.
  tap(SEEN_AT + 4100, SEEN_AT + 9000)
  expect(onAllow).not.toHaveBeenCalled()
  tap(SEEN_AT + 4700)
  expect(onAllow).toHaveBeenCalledOnce()
})

test('quick taps beside a question do not end on its answer', async () => {
  const onAllow = vi.fn()
  await render(<Question onAllow={onAllow} />)
  await nextFrame()
  for (const after of [100, 400]) {
    const event = new PointerEvent('pointerdown')
    Object.defineProperty(event, 'timeStamp', { value: SEEN_AT + after })
    window.dispatchEvent(event)
  }
  tap(SEEN_AT + 700)
  expect(onAllow).not.toHaveBeenCalled()
  tap(SEEN_AT + 1300)
  expect(onAllow).toHaveBeenCalledOnce()
})

test('keys that were meant for something else do not answer either, though Tab leads on', async () => {
  const onAllow = vi.fn()
  await render(<Question onAllow={onAllow} />)
  await nextFrame()
  expect(type('a', SEEN_AT + 300)).toBe(true)
  expect(type('Tab', SEEN_AT + 700)).toBe(false)
  pressKey(SEEN_AT + 1100)
  expect(onAllow).not.toHaveBeenCalled()
  pressKey(SEEN_AT + 1700)
  expect(onAllow).toHaveBeenCalledOnce()

  // Somebody typed into a frame until Tab led them here.
  leaveFrame(SEEN_AT + 5000)
  expect(type('b', SEEN_AT + 5200)).toBe(true)
  expect(type('b', SEEN_AT + 5900)).toBe(false)

  // A program's page had let go of the keys amid a word.
  typeInVain('a', SEEN_AT + 7000)
  typeInVain('Tab', SEEN_AT + 7700)
  expect(type('b', SEEN_AT + 7900)).toBe(true)
  expect(type('b', SEEN_AT + 8500)).toBe(false)

  // Since then the user has pressed a button, which is gone with the focus: Tab leads on from nowhere.
  pressKey(SEEN_AT + 9000)
  typeInVain(' ', SEEN_AT + 9400)
  typeInVain('+', SEEN_AT + 9500, { ctrlKey: true })
  typeInVain('Tab', SEEN_AT + 10_000)
  expect(type('b', SEEN_AT + 10_100)).toBe(false)

  // The page had let go right behind a word.
  leaveFrame(SEEN_AT + 11_000)
  typeInVain('Tab', SEEN_AT + 11_700)
  expect(type('b', SEEN_AT + 11_900)).toBe(true)
})

test.each([
  ['a finger', () => tap(SEEN_AT + 5000)],
  ['a screen reader', () => pressKey(SEEN_AT + 5000)],
  [
    'a screen reader in Firefox',
    () => send(new PointerEvent('click', { bubbles: true, detail: 1 }), SEEN_AT + 5000),
  ],
])('who comes from a frame with %s is heard, and can type at once', async (_, click) => {
  const onAllow = vi.fn()
  await render(<Question onAllow={onAllow} />)
  await nextFrame()
  leaveFrame(SEEN_AT + 5000)
  click()
  expect(onAllow).toHaveBeenCalledOnce()
  expect(type('a', SEEN_AT + 5300)).toBe(false)
})

test('on a slow phone, "Send" that is tapped again does not stop the reply', async () => {
  const onStop = vi.fn()
  await render(<Composer onStop={onStop} />)
  tap(SEEN_AT - 2000)
  await expect.element(page.getByText('Stop')).toBeVisible()
  await nextFrame()
  tap(SEEN_AT - 1200)
  tap(SEEN_AT + 350)
  expect(onStop).not.toHaveBeenCalled()
  tap(SEEN_AT + 450)
  expect(onStop).toHaveBeenCalledOnce()
})
