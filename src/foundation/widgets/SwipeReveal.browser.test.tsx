import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { runBackHandlers } from '../layout/back-handlers'
import '../styles/index.css'
import { SwipeReveal } from './SwipeReveal'

const tapped = vi.fn()
const deleted = vi.fn()

function Chat() {
  const [open, setOpen] = useState(false)
  const actions = (['pin', 'archive', 'delete'] as const).map((tone) => ({
    key: tone,
    tone,
    label: tone,
    onClick: tone === 'delete' ? deleted : () => {},
  }))
  return (
    <SwipeReveal open={open} onOpenChange={setOpen} actions={actions} openOnLongPress>
      <button type="button" style={{ width: '100%', height: 60 }} onClick={tapped}>
        Chat
      </button>
    </SwipeReveal>
  )
}

const chat = () => page.getByRole('button', { name: 'Chat' }).element()
const deleteButton = () => page.getByRole('button', { name: 'delete' })

type Step = [dx: number, dy: number]

/** Away from a press at (300, 30). */
const point = (type: string, [dx, dy] = [0, 0]) =>
  chat().dispatchEvent(
    new PointerEvent(type, {
      bubbles: true,
      cancelable: true,
      pointerId: 1,
      clientX: 300 + dx,
      clientY: 30 + dy,
    }),
  )

/** The browser lets only real pointers be captured. */
beforeEach(() => {
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
})

/** A press that moves by the given steps and lets go. */
async function drag(...steps: Step[]) {
  point('pointerdown')
  for (const step of steps) point('pointermove', step)
  point('pointerup', steps.at(-1))
  chat().dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  await new Promise((resolve) => setTimeout(resolve))
}

test.each<[name: string, opens: boolean, ...steps: Step[]]>([
  ['just far enough', true, [-82, 0]],
  ['not far enough', false, [-81, 0]],
  ['there and back', false, [-150, 0], [-20, 0]],
  ['to the right', false, [90, 0]],
  ['down the list', false, [-6, 6], [-150, 6]],
])('a drag %s', async (_name, opens, ...steps) => {
  await render(<Chat />)
  await drag(...steps)
  if (opens) await expect.element(deleteButton()).toBeVisible()
  else await expect.element(deleteButton()).not.toBeInTheDocument()
})

test('a drag that the browser turns into scrolling opens nothing', async () => {
  await render(<Chat />)
  point('pointerdown')
  point('pointermove', [-8, 2])
  await expect.element(deleteButton()).toBeVisible()
  // Its event has no place: it says (0, 0).
  point('pointercancel', [-300, -30])
  await expect.element(deleteButton()).not.toBeInTheDocument()
})

test('a drag is no tap; a tap closes an open row, and then the row takes taps again', async () => {
  tapped.mockClear()
  await render(<Chat />)
  await drag([-150, 0])
  await drag()
  expect(tapped).not.toHaveBeenCalled()
  await expect.element(deleteButton()).not.toBeInTheDocument()
  await drag()
  expect(tapped).toHaveBeenCalledOnce()
})

test('an open row shows its buttons only while the screen that it lies on is shown', async () => {
  const { container } = await render(<Chat />)
  await drag([-150, 0])
  await expect.element(deleteButton()).toBeVisible()
  container.style.visibility = 'hidden'
  await expect.element(deleteButton()).not.toBeInTheDocument()
})

test('a long press opens the row, and an action runs once and closes it', async () => {
  await render(<Chat />)
  chat().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, pointerId: 1 }))
  await expect.element(deleteButton()).toBeVisible()
  // Some phones send a click after all, to what lies below the finger now.
  chat().dispatchEvent(new PointerEvent('pointerup', { bubbles: true, pointerId: 1 }))
  ;(deleteButton().element() as HTMLElement).click()
  expect(deleted).not.toHaveBeenCalled()
  await new Promise((resolve) => setTimeout(resolve, 100))
  await deleteButton().click()
  expect(deleted).toHaveBeenCalledOnce()
  await expect.element(deleteButton()).not.toBeInTheDocument()
})

test('the menu key opens the row for keys; Escape and Back close it', async () => {
  await render(<Chat />)
  const openByKey = () => chat().dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }))
  const row = page.getByRole('button', { name: 'Chat' })
  row.element().focus()
  openByKey()
  await expect.element(page.getByRole('button', { name: 'pin' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(row).toHaveFocus()
  openByKey()
  await expect.element(page.getByRole('button', { name: 'pin' })).toHaveFocus()
  const search = document.body.appendChild(document.createElement('input'))
  search.focus()
  runBackHandlers()
  await expect.element(deleteButton()).not.toBeInTheDocument()
  expect(document.activeElement).toBe(search)
  search.remove()
  openByKey()
  await expect.element(deleteButton()).toBeVisible()
  expect(runBackHandlers()).toBe(true)
  await expect.element(deleteButton()).not.toBeInTheDocument()
  expect(runBackHandlers()).toBe(false)
})
