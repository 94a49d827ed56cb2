import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import '../styles/index.css'
import { pushBackHandler, runBackHandlers } from '../layout/back-handlers'
import { useStrayTapGuard } from '../layout/taps/use-stray-tap-guard'
import { MenuButton } from '../widgets/MenuButton'
import { ModalDialog } from './ModalDialog'

function Screen({ busy = false }) {
  const [open, setOpen] = useState(false)
  const [asking, setAsking] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Open
      </button>
      {open && (
        <ModalDialog title="Rename" busy={busy} onClose={() => setOpen(false)}>
          <input aria-label="Name" />
          <button type="button" onClick={() => setAsking(true)}>
            Delete
          </button>
        </ModalDialog>
      )}
      {asking && (
        <ModalDialog label="Delete it?" onClose={() => setAsking(false)} ignoreBackdrop>
          <button type="button">Yes</button>
        </ModalDialog>
      )}
    </>
  )
}

const opener = () => page.getByRole('button', { name: 'Open' })
const rename = () => page.getByRole('dialog', { name: 'Rename' })
const question = () => page.getByRole('dialog', { name: 'Delete it?' })

/** A tap beside the dialog. */
const tapBackdrop = () => userEvent.click(document.body, { position: { x: 5, y: 5 }, force: true })

test('takes the focus, keeps it inside and gives it back', async () => {
  await render(<Screen />)
  await opener().click()
  await expect.element(rename()).toHaveFocus()

  const visited = new Set<Element | null>()
  for (let presses = 0; presses < 6; presses++) {
    await userEvent.keyboard('{Tab}')
    visited.add(document.activeElement)
  }
  expect(visited).toContain(page.getByRole('textbox').element())
  expect(visited).not.toContain(document.querySelector('button'))

  await userEvent.keyboard('{Escape}')
  await expect.element(rename()).not.toBeInTheDocument()
  await expect.element(opener()).toHaveFocus()
})

function ScreenWithMenu() {
  const [open, setOpen] = useState(false)
  const items = [{ label: 'Rename…', onSelect: () => setOpen(true) }]
  return (
    <>
      <MenuButton label="More" items={items}>
        …
      </MenuButton>
      {open && <ModalDialog title="Rename" onClose={() => setOpen(false)} />}
    </>
  )
}

test('from a dialog that a menu opened, the focus returns to the button of the menu', async () => {
  await render(<ScreenWithMenu />)
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem').click()
  await expect.element(rename()).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: 'More' })).toHaveFocus()
})

test('Escape and Back close only the topmost dialog, and Back goes no further', async () => {
  const screenBehind = vi.fn(() => true)
  await render(<Screen />)
  await opener().click()
  await page.getByRole('button', { name: 'Delete' }).click()
  const removeHandler = pushBackHandler(screenBehind)

  await userEvent.keyboard('{Escape}')
  await expect.element(question()).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: 'Delete' })).toHaveFocus()

  expect(runBackHandlers()).toBe(true)
  await expect.element(rename()).not.toBeInTheDocument()
  expect(screenBehind).not.toHaveBeenCalled()

  expect(runBackHandlers()).toBe(true)
  expect(screenBehind).toHaveBeenCalledOnce()
  removeHandler()
})

test('a tap beside it closes it, unless it is told to ignore that', async () => {
  await render(<Screen />)
  await opener().click()
  await page.getByRole('button', { name: 'Delete' }).click()
  await tapBackdrop()
  await expect.element(question()).toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  await expect.element(question()).not.toBeInTheDocument()
  await tapBackdrop()
  await expect.element(rename()).not.toBeInTheDocument()
})

test('nothing closes it while it is busy', async () => {
  await render(<Screen busy />)
  await opener().click()
  await userEvent.keyboard('{Escape}')
  await tapBackdrop()
  expect(runBackHandlers()).toBe(true)
  await expect.element(rename()).toBeVisible()
})

test('a dialog of a higher level stays on top of one that opens later', async () => {
  const onClose = { permission: vi.fn(), other: vi.fn() }
  await render(
    <>
      <ModalDialog label="Permission" level="permission" onClose={onClose.permission} />
      <ModalDialog label="Other" onClose={onClose.other} />
    </>,
  )
  await userEvent.keyboard('{Escape}')
  runBackHandlers()
  expect(onClose.permission).toHaveBeenCalledTimes(2)
  expect(onClose.other).not.toHaveBeenCalled()
})

/** As in the app, whose frame looks out for stray taps. */
const GuardedScreen = () => (
  <div role="presentation" onClickCapture={useStrayTapGuard()}>
    <Screen />
  </div>
)

test('the second half of a double tap does not close what the first has opened', async () => {
  await render(<GuardedScreen />)
  await opener().dblClick()
  await expect.element(rename()).toBeVisible()
  await userEvent.click(document.body, { position: { x: 200, y: 5 }, force: true })
  await expect.element(rename()).not.toBeInTheDocument()
})

test('keys scroll a text that is longer than the window', async () => {
  await render(<ModalDialog title="Terms">{'A long sentence. '.repeat(2000)}</ModalDialog>)
  const text = () => page.getByText('A long sentence.').element()
  await expect.poll(() => text().matches('[tabindex="0"]')).toBe(true)
  await userEvent.keyboard('{Tab}{End}')
  await expect.poll(() => text().scrollTop).toBeGreaterThan(0)
})
