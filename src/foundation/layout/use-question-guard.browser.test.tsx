import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useQuestionGuard } from './use-question-guard'

const SEEN_AT = 10_000

afterEach(() => vi.restoreAllMocks())

const Question = ({ onAllow }: { onAllow: () => void }) => (
  <div role="alertdialog" onClickCapture={useQuestionGuard()}>
    <button type="button" onClick={onAllow}>
      Allow
    </button>
  </div>
)

/** Sends an event that happened at a time of its own, however long the page took to get to it. */
function send(target: Element, event: Event, at: number): void {
  Object.defineProperty(event, 'timeStamp', { value: at })
  target.dispatchEvent(event)
}

async function ask() {
  vi.spyOn(performance, 'now').mockReturnValue(SEEN_AT)
  const onAllow = vi.fn()
  const { container } = await render(<Question onAllow={onAllow} />)
  const button = container.querySelector('button') as Element
  return {
    onAllow,
    seen: () => new Promise((done) => requestAnimationFrame(() => setTimeout(done))),
    tap: (downAt: number, heardAt = downAt) => {
      send(button, new PointerEvent('pointerdown', { bubbles: true }), downAt)
      send(button, new MouseEvent('click', { bubbles: true, detail: 1 }), heardAt)
    },
    pressKey: (at: number) => send(button, new MouseEvent('click', { bubbles: true }), at),
  }
}

test('quick taps answer no question that appears beneath them, one after a pause does', async () => {
  const { onAllow, seen, tap } = await ask()
  tap(SEEN_AT + 5000)
  await seen()
  for (let at = SEEN_AT - 100; at < SEEN_AT + 4000; at += 220) tap(at)
  // The page was busy: the finger came down long before.
  tap(SEEN_AT + 4100, SEEN_AT + 9000)
  expect(onAllow).not.toHaveBeenCalled()
  tap(SEEN_AT + 4700)
  expect(onAllow).toHaveBeenCalledOnce()
})

test('a key that was pressed for something else does not answer either', async () => {
  const { onAllow, seen, pressKey } = await ask()
  await seen()
  pressKey(SEEN_AT + 300)
  pressKey(SEEN_AT + 700)
  expect(onAllow).not.toHaveBeenCalled()
  pressKey(SEEN_AT + 1200)
  expect(onAllow).toHaveBeenCalledOnce()
})
