import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import {
  ActivePaneContext,
  pushBackHandler,
  runBackHandlers,
  useBackHandler,
} from './back-handlers'

function Pane({ onBack }: { onBack?: () => void }) {
  useBackHandler(onBack)
  return null
}

test("Back goes to the newest handler of the active pane, and on when that one doesn't want it", async () => {
  const chat = vi.fn()
  const notes = vi.fn()
  const lightbox = vi.fn(() => false)
  const shell = (active: string, onBackInChat?: () => void) => (
    <>
      <ActivePaneContext value={active === 'chat'}>
        <Pane onBack={onBackInChat} />
      </ActivePaneContext>
      <ActivePaneContext value={active === 'notes'}>
        <Pane onBack={notes} />
      </ActivePaneContext>
    </>
  )
  const { rerender } = await render(shell('chat', chat))
  onTestFinished(pushBackHandler(lightbox))
  expect(runBackHandlers()).toBe(true)
  expect([lightbox, chat, notes].map((handler) => handler.mock.calls.length)).toEqual([1, 1, 0])

  await rerender(shell('chat'))
  expect(runBackHandlers()).toBe(false)
  await rerender(shell('notes', chat))
  expect(runBackHandlers()).toBe(true)
  expect([lightbox, chat, notes].map((handler) => handler.mock.calls.length)).toEqual([2, 1, 1])
})
