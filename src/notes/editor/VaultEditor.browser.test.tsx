import type { Text } from '@codemirror/state'
import type { ComponentProps } from 'react'
import { expect, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import type { EditorMode } from './editor-setup'
import { onSlowPhone } from './test-slow-phone'
import { VaultEditor, type VaultEditorHandle } from './VaultEditor'

const TABLE = '| a |\n| --- |\n| 1 |'
const NOTES = ['Plan.md', 'a/Daily.md', 'b/Daily.md', 'Inbox/tasks.md', 'C# [1].md']

async function openEditor(content: string, more: Partial<ComponentProps<typeof VaultEditor>> = {}) {
  const onChange = vi.fn<(text: Text) => void>()
  let editor!: VaultEditorHandle
  const props = {
    ref: (handle: VaultEditorHandle | null) => {
      if (handle) editor = handle
    },
    vaultFiles: NOTES,
    linkedNotes: () => [],
    onChange,
    onWikilinkClick: () => {},
  }
  const editorIn = (mode: EditorMode) => (
    <ClientProvider client={{} as MobileClient}>
      <div style={{ height: 400 }}>
        <VaultEditor {...props} content={content} mode={mode} {...more} />
      </div>
    </ClientProvider>
  )
  const screen = await render(editorIn('source'))
  const text = screen.getByRole('textbox')
  const typed = () => onChange.mock.lastCall?.[0].toString()
  const show = (mode: EditorMode) => screen.rerender(editorIn(mode))
  return { ...screen, text, onChange, editor, typed, show }
}

test.each([
  ['[[Pl', 'Plan', '[[Plan]]'],
  ['[[task', 'tasks Inbox/tasks', '[[Inbox/tasks]]'],
  ['[[dai', 'Daily b/Daily', '[[b/Daily|Daily]]'],
  ['[[C#', 'C# [1]', '[[C%23 %5B1%5D]]'],
  ['[[#Go', '#Goals H1', '[[#Goals]]'],
])('%j is completed with the brackets that are there already', async (keys, option, link) => {
  const { text, typed, editor, getByRole } = await openEditor('# Goals\n\n')
  await text.click()
  await userEvent.keyboard(`{Control>}{End}{/Control}${keys.replaceAll('[', '[[')}`)
  await getByRole('option', { name: option }).click()
  expect(typed()).toBe(`# Goals\n\n${link}`)
  expect(editor.scrollToHeading('goals')).toBe(true)
})

test('the notes that a link may name are offered above it where the editor ends below', async () => {
  const { text, container } = await openEditor('\n'.repeat(11))
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control}[[[[')
  const offered = () => container.querySelector('.cm-tooltip')?.getBoundingClientRect().bottom
  await expect.poll(offered).toBeGreaterThan(0)
  const editor = container.querySelector('.cm-scroller')?.getBoundingClientRect()
  expect(offered()).toBeLessThanOrEqual(editor?.bottom ?? 0)
})

test('a text from elsewhere keeps the place, is not told as typed, and undo leaves it', async () => {
  const lines = Array.from({ length: 300 }, (_, n) => `line ${n}`).join('\n')
  const { text, onChange, typed, editor, container } = await openEditor(lines)
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control}x')
  const scroller = container.querySelector('.cm-scroller') as HTMLElement
  const topLine = () => {
    const { left, top } = scroller.getBoundingClientRect()
    return document.elementFromPoint(left + 30, top + 12)?.textContent
  }
  scroller.scrollTop = 4000
  await expect.poll(topLine).toMatch(/^line/)
  const seen = topLine()

  onChange.mockClear()
  expect(editor.replaceDocument(`new\nnew\r\n${lines}x\nnew`)).toBe(true)
  await expect.poll(topLine).toBe(seen)
  expect(onChange).not.toHaveBeenCalled()

  await userEvent.keyboard('{Control>}z{/Control}')
  expect(typed()).toBe(`new\nnew\n${lines}\nnew`)
})

test.each([
  ['- one', '{Enter}{Enter}two', '- one\n\ntwo'],
  ['- one', '{Enter}{Backspace}two', '- one\n\ntwo'],
  ['- [ ] one\n- two', '{ArrowLeft}{ArrowLeft}{ArrowLeft}{Backspace}', '- [ ] one\n\ntwo'],
  ['- a\n  - b', '{Enter}{Backspace}{Backspace}c', '- a\n  - b\n\nc'],
  ['1. one\n2. ', '{Backspace}2. two', '1. one\n2. two'],
  ['1. one\n2. ', '{Backspace}2 more', '1. one\n\n2 more'],
  ['- one\n', '2026{Enter}two', '- one\n\n2026\ntwo'],
  ['- one\n', '- two', '- one\n- two'],
  ['- one', '{Shift>}{Enter}{/Shift}more', '- one\n  more'],
  ['> one\n> ', '{Backspace}two', '> one\n\ntwo'],
  ['> one', '{Enter}two', '> one\n> two'],
  ['- one\ntwo', '!', '- one\ntwo!'],
  ['- one\n\n', '{Control>}a{/Control}two', 'two'],
  ['one\n\n- two\n', '{Control>}a{/Control}"three', '"three"'],
  ['one\n', 'two', 'one\ntwo'],
  ['---\ntags:\n- a\n---', '{ArrowUp}{Enter}{Enter}x: 1', '---\ntags:\n- a\nx: 1\n---'],
  ['---\ntags:\n- a', '{Enter}b{Enter}{Enter}title: x', '---\ntags:\n- a\n- b\ntitle: x'],
  ['---\nicon: x\n---\n- a', '{Enter}{Backspace}words', '---\nicon: x\n---\n- a\n\nwords'],
])('%j and the keys %j make %j', async (before, keys, after) => {
  // Where the editor tells of mistakes that it has caught.
  const complain = vi.spyOn(console, 'error').mockClear()
  const { text, typed } = await openEditor(before)
  await text.click()
  await userEvent.keyboard(`{Control>}{End}{/Control}${keys}`)
  expect(typed()).toBe(after)
  expect(complain).not.toHaveBeenCalled()
})

test.each([
  ['- on', 'e{Enter}two', '- one\n- two'],
  ['- on', 'e{Shift>}{Enter}{/Shift}more', '- one\n  more'],
  ['- one\n-', ' {Backspace}two', '- one\n\ntwo'],
  ['1. one\n2. two', '{ArrowUp}!{Enter}', '1. one!\n2. \n3. two'],
  ['- one\n', 'two', '- one\n\ntwo'],
])(
  '%j and the keys %j make %j also where the editor reads more slowly than the user types',
  async (before, keys, after) => {
    const above = 'Some words\n\n'.repeat(10)
    const { text, typed } = await openEditor(above + before)
    await text.click()
    await userEvent.keyboard('{Control>}{End}{/Control}')
    await onSlowPhone(() => userEvent.keyboard(keys))
    expect(typed()).toBe(above + after)
  },
)

test('what is typed over several lines leaves the picture behind them, on a slow phone too', async () => {
  const { text, typed, show } = await openEditor('one\n\ntwo **bold** ![[p.png]] three\nfour')
  await show('live')
  await text.click()
  await userEvent.keyboard('{Control>}{Home}{/Control}')
  await userEvent.keyboard('{Shift>}{ArrowDown}{ArrowDown}{ArrowRight}{ArrowRight}{/Shift}')
  await onSlowPhone(() => userEvent.keyboard('xy'))
  expect(typed()).toBe('xyo **bold** ![[p.png]] three\nfour')
})

test.each([
  ['ends', 'one\n\n| a |\n| - |\n| 1 |\n', '{Control>}a{/Control}'],
  ['begins', '| a |\n| - |\n| 1 |\n\none', '{Control>}{End}{Shift>}{Home}{/Shift}{/Control}'],
])('words in quotes take the place of a note that %s with a table', async (_, note, selectAll) => {
  const { text, typed, show } = await openEditor(note)
  await show('live')
  await text.click()
  await userEvent.keyboard(`${selectAll}"two`)
  expect(typed()).toBe('"two"')
})

test('a paragraph between two items leaves the one below alone, and is undone with its lines', async () => {
  const { text, typed } = await openEditor('1. one\n\n2. two')
  await text.click()
  await userEvent.keyboard('{Control>}{Home}{/Control}{ArrowDown}x')
  expect(typed()).toBe('1. one\n\nx\n\n2. two')
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(typed()).toBe('1. one\n\n2. two')
})

test.each([
  ['two\nlines', '1. one\n\ntwo\nlines\n\n2. two'],
  ['|a|\n|-|', '1. one\n\n|a|\n|-|\n\n2. two'],
  ['- x\n- y', '1. one\n- x\n- y\n2. two'],
])('%j pasted between two items makes %j', async (pasted, after) => {
  const { text, typed } = await openEditor('1. one\n\n2. two')
  await text.click()
  await userEvent.keyboard('{Control>}{Home}{/Control}{ArrowDown}')
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', pasted)
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true })
  document.activeElement?.dispatchEvent(paste)
  expect(typed()).toBe(after)
})

test('what a method of input composes below a list is a paragraph', async () => {
  const { text, typed } = await openEditor('- 一\n')
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control}')
  const devtools = cdp()
  for (const letters of ['s', 'sa', 'san']) {
    const selection = { selectionStart: letters.length, selectionEnd: letters.length }
    await devtools.send('Input.imeSetComposition', { text: letters, ...selection })
  }
  await devtools.send('Input.insertText', { text: '散' })
  await expect.poll(typed).toBe('- 一\n\n散')
})

test('an iPhone leaves dashes and quotes as they are typed, though it corrects words', async () => {
  const onIPhone = vi.spyOn(CSS, 'supports').mockReturnValue(true)
  const { text } = await openEditor('')
  await expect.element(text).toHaveAttribute('spellcheck', 'false')
  await expect.element(text).toHaveAttribute('autocorrect', 'on')
  onIPhone.mockRestore()
})

test('a file without markdown has no lists and no links', async () => {
  const { text, typed, container } = await openEditor('- one', { mode: 'plain' })
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}x = [[[[Pl')
  expect(typed()).toBe('- one\nx = [[Pl]]')
  expect(container.querySelector('.cm-tooltip')).toBeNull()
})

test('a picture is drawn only once it is written, with its width or its name', async () => {
  const { text, typed, container } = await openEditor('', { mode: 'live' })
  const drawn = () => container.querySelectorAll('.cm-image-preview').length
  await text.click()
  await userEvent.keyboard('![[[[photo.png|120')
  expect(typed()).toBe('![[photo.png|120]]')
  await userEvent.keyboard('{ArrowRight}{ArrowRight} ![[a.png](b.png')
  expect([typed(), drawn()]).toEqual(['![[photo.png|120]] ![a.png](b.png)', 1])
  await userEvent.keyboard('{ArrowRight}')
  expect(drawn()).toBe(2)
  await userEvent.keyboard('!{ArrowLeft}{ArrowLeft}?')
  expect(typed()).toBe('![[photo.png|120]] ?![a.png](b.png)!')
})

test.each([
  ['line', '![['.repeat(100_000), '.cm-line'],
  ['cell', `| ${'[['.repeat(300_000)} |\n| --- |\n| 1 |`, 'td'],
])('a %s full of opened brackets is there as quickly as any other', async (_, note, drawn) => {
  const { container } = await openEditor(note, { mode: 'live' })
  await expect.poll(() => container.querySelector(drawn) !== null).toBe(true)
})

function pasteImage(target: Element, name: string, words = ''): void {
  const clipboardData = new DataTransfer()
  clipboardData.items.add(new File(['x'], name, { type: 'image/png' }))
  if (words) clipboardData.setData('text/plain', words)
  const how = { clipboardData, bubbles: true, cancelable: true }
  target.dispatchEvent(new ClipboardEvent('paste', how))
}

test('a pasted picture is stored and shown, in a table too; one that comes with text is left out', async () => {
  const onPasteImage = vi.fn(async ({ name }: File) => (name === 'bad' ? null : `![[${name}]]`))
  const source = '| a |\n| --- |\n| 1 |\n\nend'
  const { text, typed, container } = await openEditor(source, { mode: 'live', onPasteImage })
  const cell = () => container.querySelector('td')
  await expect.poll(cell).not.toBeNull()
  await userEvent.click(cell()!)
  await userEvent.keyboard('{End}')
  pasteImage(cell()!, 'in.png')
  await expect.poll(typed).toContain('| 1![[in.png]] |')

  const editor = await text.element()
  await userEvent.click(container.querySelector('.cm-line:last-child')!)
  await userEvent.keyboard('{Control>}{End}{/Control}')
  pasteImage(editor, 'bad')
  await expect.poll(typed).toMatch(/end$/)
  pasteImage(editor, 'sheet', ' of cells')
  await expect.poll(typed).toMatch(/end of cells$/)
  expect(onPasteImage.mock.calls.map(([file]) => file.name)).toEqual(['in.png', 'bad'])
})

test('a pasted picture that nobody can store is refused in words', async () => {
  const alert = vi.spyOn(window, 'alert').mockReturnValue()
  const { text, onChange } = await openEditor('')
  pasteImage(await text.element(), 'a.png')
  await expect.poll(() => alert.mock.calls).toEqual([['Pictures can’t be pasted into notes.']])
  expect(onChange).not.toHaveBeenCalled()
})

test('undo, cursor and text stay when the note changes between live and source', async () => {
  const { text, typed, show } = await openEditor('# One')
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control}!')
  await show('live')
  await userEvent.keyboard('?')
  await show('source')
  expect(typed()).toBe('# One!?')
  // Keys that a busy machine types slowly are undone one by one.
  await userEvent.keyboard('{Control>}zz{/Control}')
  expect(typed()).toBe('# One')
})

test.each([
  ['{ArrowUp}{ArrowUp}', `x\n\n${TABLE}`],
  ['{ArrowDown}', `${TABLE}\n\nx`],
  ['{ArrowDown}{ArrowUp}{ArrowUp}{ArrowUp}', `x\n\n${TABLE}`],
])(
  'a cursor that leaves the only table of a note with %s changes the note only where it writes',
  async (keys, after) => {
    const { text, onChange, typed, container } = await openEditor(TABLE, { mode: 'live' })
    const cell = () => container.querySelector('td')
    await expect.poll(cell).not.toBeNull()
    await userEvent.click(cell()!)
    await userEvent.keyboard(keys)
    await expect.element(text).toHaveFocus()
    expect(onChange).not.toHaveBeenCalled()
    await userEvent.keyboard('x')
    expect(typed()).toBe(after)
    await userEvent.keyboard('{Control>}z{/Control}')
    expect(typed()).toBe(TABLE)
  },
)

test('a text from elsewhere leaves the cursor beside the table that ends the note', async () => {
  const { container, editor, typed } = await openEditor(`x\n\n${TABLE}`, { mode: 'live' })
  const cell = () => container.querySelector('td')
  await expect.poll(cell).not.toBeNull()
  await userEvent.click(cell()!)
  await userEvent.keyboard('{ArrowDown}')
  expect(editor.replaceDocument(`new\n\n${TABLE}`)).toBe(true)
  await userEvent.keyboard('{ArrowUp}')
  expect(editor.replaceDocument(`newer\n\n${TABLE}`)).toBe(true)
  await userEvent.keyboard('{ArrowDown}words')
  expect(typed()).toBe(`newer\n\n${TABLE}\n\nwords`)
})

test('a text from elsewhere waits while the user is in a cell of a table that it changes', async () => {
  const { container, editor, typed } = await openEditor(`x\n${TABLE}\n\ny`, { mode: 'live' })
  const cell = () => container.querySelector('td')
  await expect.poll(cell).not.toBeNull()
  await userEvent.click(cell()!)
  await userEvent.keyboard('{End}o')
  expect(editor.replaceDocument(`x\n| a |\nnew\n| --- |\n| 1o |\n\ny`)).toBe(false)
  expect(editor.replaceDocument(`new\n${typed()}`)).toBe(true)
  await userEvent.keyboard('ne')
  expect(typed()).toContain('| 1one |')
})
