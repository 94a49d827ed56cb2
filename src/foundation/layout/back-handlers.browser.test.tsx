import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { ActivePaneContext, runBackHandlers, useBackHandler } from './back-handlers'

function Pane({ onBack }: { onBack: (() => boolean) | null }) {
  useBackHandler(onBack)
  return null
}

test("Back goes to the newest handler of the active pane, and on when that one doesn't want it", async () => {
  const chat = vi.fn(() => true)
  const lightbox = vi.fn(() => false)
  const notes = vi.fn(() => true)
  const shell = (active: string, onBackInChat: (() => boolean) | null = chat) => (
    <>
      <ActivePaneContext value={active === 'chat'}>
        <Pane onBack={onBackInChat} />
        <Pane onBack={lightbox} />
      </ActivePaneContext>
      <ActivePaneContext value={active === 'notes'}>
        <Pane onBack={notes} />
      </ActivePaneContext>
    </>
  )
  const { rerender } = await render(shell('chat'))
  expect(runBackHandlers()).toBe(true)
  expect([lightbox, chat, notes].map((handler) => handler.mock.calls.length)).toEqual([1, 1, 0])

  await rerender(shell('chat', null))
  expect(runBackHandlers()).toBe(false)
  await rerender(shell('notes'))
  expect(runBackHandlers()).toBe(true)
  expect([lightbox, chat, notes].map((handler) => handler.mock.calls.length)).toEqual([2, 1, 1])
})
