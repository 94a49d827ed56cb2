import { createRef, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { type Locator, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import '@/foundation/styles/index.css'
import { useStrayTapGuard } from '@/foundation/layout/taps/use-stray-tap-guard'
import { VoiceHoldPanel } from '../voice/VoiceViews'
import { ChatComposer } from './ChatComposer'
import type { ChatComposerProps, VoiceSlot } from './composer-props'

const onSend = vi.fn()
const onStop = vi.fn()
const onOpenEdit = vi.fn()
const onCollapseEdit = vi.fn()
const onInstantToggle = vi.fn()
const onCopy = vi.fn()

function Composer({ draft: first = '', ...props }: Partial<ChatComposerProps>) {
  const [draft, setDraft] = useState(first)
  return (
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <p>Messages</p>
      <button type="button" onClick={onCopy}>
        Copy
      </button>
      <ChatComposer
        mode="edit"
        draft={draft}
        onDraftChange={setDraft}
        idleHint="Message…"
        editPlaceholder="Message…"
        inputRef={createRef()}
        onOpenEdit={onOpenEdit}
        onCollapseEdit={onCollapseEdit}
        onSend={onSend}
        canSend={draft.trim() !== ''}
        isRunning={false}
        onAttachClick={() => {}}
        {...props}
      />
    </I18nProvider>
  )
}

/** As in the app, whose frame looks out for stray taps. */
function SendingComposer() {
  const [isRunning, setIsRunning] = useState(false)
  const send = () => setIsRunning(true)
  return (
    <div role="presentation" onClickCapture={useStrayTapGuard()}>
      <Composer draft="Hello" isRunning={isRunning} onSend={send} onStop={onStop} />
    </div>
  )
}

const field = () => page.getByRole('textbox')
const button = (name: string) => page.getByRole('button', { name, exact: true })
/** With a finger. */
const tap = async (locator: Locator) => {
  const element = locator.element() as HTMLElement
  const finger = { pointerType: 'touch', bubbles: true }
  element.dispatchEvent(new PointerEvent('pointerdown', finger))
  element.click()
}
const isShown = (name: string) => button(name).elements().length > 0

beforeEach(() => vi.clearAllMocks())

test('Enter makes a line, Command or Control and Enter send', async () => {
  await render(<Composer />)
  await field().click()
  await userEvent.keyboard('one{Enter}two')
  await expect.element(field()).toHaveValue('one\ntwo')
  expect(onSend).not.toHaveBeenCalled()
  await userEvent.keyboard('{Control>}{Enter}{/Control}{Meta>}{Enter}{/Meta}')
  expect(onSend).toHaveBeenCalledTimes(2)
  await expect.element(field()).toHaveValue('one\ntwo')
})

test('what the input method has not finished is not sent', async () => {
  await render(<Composer draft="ni" />)
  const enter = { key: 'Enter', ctrlKey: true, bubbles: true, cancelable: true }
  field()
    .element()
    .dispatchEvent(new KeyboardEvent('keydown', { ...enter, isComposing: true }))
  expect(onSend).not.toHaveBeenCalled()
  field().element().dispatchEvent(new KeyboardEvent('keydown', enter))
  expect(onSend).toHaveBeenCalled()
})

test.each<[name: string, props: Partial<ChatComposerProps>, last: 'Send' | 'Stop' | 'Attach']>([
  ['at rest', { draft: 'x' }, 'Send'],
  ['while a reply runs', { draft: 'x', isRunning: true, onStop }, 'Stop'],
  [
    'while one runs that can be answered at once',
    { draft: 'x', isRunning: true, onStop, allowInputWhileRunning: true },
    'Send',
  ],
  [
    'as long as nothing is written to it',
    { isRunning: true, onStop, allowInputWhileRunning: true },
    'Stop',
  ],
  ['in the closed field', { mode: 'idle', isRunning: true, onStop }, 'Stop'],
  ['there, when nothing can stop it', { mode: 'idle', isRunning: true }, 'Attach'],
])('the last button %s', async (_name, props, last) => {
  await render(<Composer {...props} />)
  expect(isShown(last)).toBe(true)
  for (const other of ['Send', 'Stop'].filter((name) => name !== last)) {
    expect(isShown(other)).toBe(false)
  }
})

test('while a reply must be waited for, nothing is written, sent or opened', async () => {
  const view = await render(<Composer draft="x" isRunning />)
  await field().click()
  await userEvent.keyboard('y{Control>}{Enter}{/Control}')
  await expect.element(field()).toHaveValue('x')
  await view.rerender(<Composer draft="x" isRunning mode="idle" />)
  await expect.element(button('x')).toBeDisabled()
  expect(onSend).not.toHaveBeenCalled()
})

test('a draft of blanks shows the hint, and the keyboard opens the field', async () => {
  await render(<Composer mode="idle" draft="  " />)
  button('Message…').element().focus()
  await userEvent.keyboard('{Enter}')
  expect(onOpenEdit).toHaveBeenCalledOnce()
})

test('whoever sends by a key or a mouse writes on, and whoever taps finds the field closed', async () => {
  const view = await render(<Composer draft="x" />)
  const closeAfter = async (act: () => Promise<void>, mayWriteOn = true) => {
    await view.rerender(<Composer draft="x" />)
    await field().click()
    await act()
    await view.rerender(<Composer draft="x" mode="idle" allowInputWhileRunning={mayWriteOn} />)
  }
  await closeAfter(() => userEvent.keyboard('{Control>}{Enter}{/Control}'))
  expect(onOpenEdit).toHaveBeenCalledTimes(1)
  await closeAfter(() => button('Send').click())
  expect(onOpenEdit).toHaveBeenCalledTimes(2)
  await closeAfter(async () => {
    await button('Copy').click()
    await button('Send').click()
  })
  expect(onOpenEdit).toHaveBeenCalledTimes(3)
  await closeAfter(() => button('Send').click(), false)
  await closeAfter(() => tap(button('Send')))
  await expect.element(button('x')).toHaveFocus()
  expect(onOpenEdit).toHaveBeenCalledTimes(3)
})

test('a tap on the chat closes the field, one on the composer or a sheet does not', async () => {
  await render(<Composer draft="x" imagePreview={<span>Photo</span>} />)
  const sheet = document.body.appendChild(document.createElement('div'))
  sheet.append('Sheet')
  for (const inside of ['Photo', 'Sheet']) await page.getByText(inside).click()
  expect(onCollapseEdit).not.toHaveBeenCalled()
  // What a mouse selects there must stay in its place.
  await page.getByText('Messages').click()
  expect(onCollapseEdit).not.toHaveBeenCalled()
  await tap(page.getByText('Messages'))
  expect(onCollapseEdit).toHaveBeenCalledOnce()
  sheet.remove()
})

test("a phone's screen reader presses like a mouse, and closes the field like a finger", async () => {
  const view = await render(<Composer draft="x" />)
  const noMouse = vi.spyOn(window, 'matchMedia')
  noMouse.mockReturnValue({ matches: false } as MediaQueryList)
  await field().click()
  await page.getByText('Messages').click()
  expect(onCollapseEdit).toHaveBeenCalledOnce()
  await button('Send').click()
  await view.rerender(<Composer draft="x" mode="idle" allowInputWhileRunning />)
  await expect.element(button('x')).toHaveFocus()
  expect(onOpenEdit).not.toHaveBeenCalled()
  noMouse.mockRestore()
})

test('a button of the chat does its work before the field closes and moves it', async () => {
  await render(<Composer draft="x" />)
  await tap(button('Copy'))
  await expect.poll(() => onCollapseEdit).toHaveBeenCalledOnce()
  expect(onCopy).toHaveBeenCalledBefore(onCollapseEdit)
})

test('the buttons leave the keyboard open', async () => {
  await render(<Composer draft="x" onInstantToggle={onInstantToggle} />)
  await field().click()
  await button('Instant').click()
  await button('Attach').click()
  await expect.element(field()).toHaveFocus()
})

test('the field grows with its text, up to five whole lines, and then scrolls', async () => {
  await render(<Composer />)
  const height = () => field().element().getBoundingClientRect().height
  const { lineHeight, paddingBottom } = getComputedStyle(field().element())
  const empty = height()
  await field().fill('1\n2\n3\n4')
  expect(height()).toBeGreaterThan(empty)
  await field().fill('line\n'.repeat(50))
  expect(height()).toBeCloseTo(5 * Number.parseFloat(lineHeight) + Number.parseFloat(paddingBottom))
  await field().fill('')
  expect(height()).toBe(empty)
})

test('a long press on the switch for quick replies explains it instead', async () => {
  const hint = 'Quick replies'
  await render(<Composer onInstantToggle={onInstantToggle} instantHint={hint} />)
  const toggle = button('Instant').element() as HTMLElement
  const press = () => toggle.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  const letGo = () => {
    toggle.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
    toggle.click()
  }
  press()
  await expect.element(page.getByRole('status')).toHaveTextContent(hint)
  letGo()
  expect(onInstantToggle).not.toHaveBeenCalled()
  press()
  letGo()
  expect(onInstantToggle).toHaveBeenCalledOnce()
})

test('a second quick tap on the send button does not stop the reply', async () => {
  await render(<SendingComposer />)
  await button('Send').dblClick()
  await expect.element(button('Stop')).toBeVisible()
  expect(onStop).not.toHaveBeenCalled()
  await new Promise((resolve) => setTimeout(resolve, 450))
  await button('Stop').click()
  expect(onStop).toHaveBeenCalledOnce()
})

test('what the user says can be read above the panel that is spoken to', async () => {
  const panel = <VoiceHoldPanel holdState="listening" liveText="Hello" level={0} mode="send" />
  const voice = { available: true, panel } as VoiceSlot
  await render(<Composer mode="voice" voice={voice} />)
  const words = page.getByText('Hello').element()
  const { left, top, width, height } = words.getBoundingClientRect()
  expect(document.elementFromPoint(left + width / 2, top + height / 2)).toBe(words)
})
