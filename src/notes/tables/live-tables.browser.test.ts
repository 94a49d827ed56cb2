import { history, historyKeymap, standardKeymap } from '@codemirror/commands'
import { markdown } from '@codemirror/lang-markdown'
import { syntaxTreeAvailable } from '@codemirror/language'
import { EditorState, Transaction } from '@codemirror/state'
import { EditorView, keymap } from '@codemirror/view'
import { GFM } from '@lezer/markdown'
import { afterEach, expect, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { onSlowPhone } from '../editor/test-slow-phone'
import {
  editorFocusField,
  editorFocusTracker,
  imageResolverFacet,
  vaultPathsFacet,
  wikilinkClickFacet,
} from '../live/live-state'
import { focusCell } from './cell-caret'
import { liveTableExtensions } from './live-tables'

let view: EditorView
afterEach(() => view.destroy())

async function openNote(doc: string) {
  const openWikilink = vi.fn()
  const extensions = [
    history(),
    markdown({ extensions: GFM }),
    EditorView.lineWrapping,
    editorFocusField,
    editorFocusTracker,
    liveTableExtensions,
    wikilinkClickFacet.of(openWikilink),
    vaultPathsFacet.of(['Plan.md', 'a/Planets.md', 'x.md']),
    imageResolverFacet.of(async () => null),
    keymap.of([...standardKeymap, ...historyKeymap]),
  ]
  view = new EditorView({ parent: document.body, state: EditorState.create({ doc, extensions }) })
  // The editor reads the note little by little.
  await expect.poll(() => syntaxTreeAvailable(view.state)).toBe(true)
  return openWikilink
}

const text = () => view.state.doc.toString()
const cell = (id: string) => view.dom.querySelector<HTMLElement>(`[data-cell-id=${id}]`)!
const inUse = () => (document.activeElement as HTMLElement).dataset.cellId
const tables = () => view.dom.querySelectorAll('.cm-live-table').length

async function putCursor(anchor: number) {
  view.focus()
  view.dispatch({ selection: { anchor } })
  await expect.poll(() => view.state.field(editorFocusField)).toBe(true)
}

const TABLE = '| a | b |\n| --- | --- |\n| 1 | 2 |'
const UNDO = '{Control>}z{/Control}'

test('each key in a cell is in the note at once, and one undo takes them all back', async () => {
  await openNote(`x\n${TABLE}\n\ny`)
  await userEvent.click(cell('r1c0'))
  await userEvent.keyboard('{End} \\|one')
  expect(text()).toBe('x\n| a       | b |\n| ------- | --- |\n| 1 \\|one | 2 |\n\ny')

  view.dispatch({
    changes: { from: 0, insert: 'from another device\n' },
    annotations: Transaction.addToHistory.of(false),
  })
  await userEvent.keyboard('!')
  expect([inUse(), cell('r1c0').textContent]).toEqual(['r1c0', '1 |one!'])
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(text()).toBe(`from another device\nx\n${TABLE}\n\ny`)
  expect([inUse(), cell('r1c0').textContent]).toEqual(['r1c0', '1'])
})

test('a key in a cell leaves rows of dashes in their table, and the list above as it is', async () => {
  await openNote('- x\n| day | b |\n| --- | --- |\n| 1   | 2 |\n| -   | - |')
  await userEvent.click(cell('r1c0'))
  await userEvent.keyboard('{End}!')
  expect(text()).toBe('- x\n| day | b |\n| --- | --- |\n| 1!  | 2 |\n| -   | - |')
})

test('a cell keeps the caret while the editor reads the note more slowly than the user types', async () => {
  await openNote(`a\n\nb\n\nc\n\n${TABLE}\n\nd\n\n${TABLE}`)
  await userEvent.click(cell('r1c0'))
  await onSlowPhone(() => userEvent.keyboard('{End}one{Tab}two{Enter}three'))
  expect(inUse()).toBe('r2c1')
  expect(text()).toContain('\n| 1one | 2two  |\n|      | three |\n\nd')
  expect(tables()).toBe(2)
})

test('a table stays drawn while the cursor goes below it and the editor has not read the note again', async () => {
  await openNote(`${'a\n\n'.repeat(10)}${TABLE}`)
  await userEvent.click(cell('r1c1'))
  await onSlowPhone(() => userEvent.keyboard('{ArrowDown}'))
  expect([tables(), view.hasFocus]).toEqual([1, true])
  await userEvent.keyboard('{ArrowUp}!')
  expect(text()).toContain('| 1 | 2! |')
})

test('columns stand on the side to which the note sets them', async () => {
  await openNote('| a | b | c | d |\n| :-- | :-: | --: | --- |\n| 1 | 2 | 3 | 4 |')
  const sides = () => [0, 1, 2, 3].map((n) => getComputedStyle(cell(`r1c${n}`)).textAlign)
  expect(sides()).toEqual(['left', 'center', 'right', 'start'])
  const rule = text().indexOf(':--')
  view.dispatch({ changes: { from: rule, to: rule + 3, insert: '--:' } })
  expect(sides()[0]).toBe('right')
})

test('the keyboard leads through the cells, adds rows, and out on both sides', async () => {
  await openNote(`x\n${TABLE}`)
  await putCursor(1)
  await userEvent.keyboard('{ArrowDown}')
  const visited = [inUse()]
  for (const key of ['ArrowRight', 'ArrowRight', 'Tab', 'Enter', 'Tab', 'Tab', 'ArrowUp']) {
    await userEvent.keyboard(`{${key}}`)
    visited.push(inUse())
  }
  expect(visited).toEqual(['r0c0', 'r0c0', 'r0c1', 'r1c0', 'r2c0', 'r2c1', 'r3c0', 'r2c0'])

  // Safari's Enter that confirms Chinese: the composition has ended before it.
  const confirm = { key: 'Enter', keyCode: 229, bubbles: true, cancelable: true }
  cell('r2c0').dispatchEvent(new KeyboardEvent('keydown', confirm))
  expect(inUse()).toBe('r2c0')

  await userEvent.keyboard('{ArrowDown}{ArrowDown}below')
  expect(text()).toMatch(/^x\n\| a .*\n.*\n.*\n.*\n\| {3}\| {3}\|\n\nbelow$/)
  cell('r0c0').focus()
  await userEvent.keyboard('{ArrowUp}!')
  expect(text()).toMatch(/^x!\n/)
})

const pressBeside = async (table: Element, offset: number) => {
  const { top } = view.contentDOM.getBoundingClientRect()
  const y = table.getBoundingClientRect()[offset < 0 ? 'top' : 'bottom'] + offset - top
  await userEvent.click(view.contentDOM, { position: { x: 40, y } })
}

test.each<[string, (table: Element) => unknown, string]>([
  ['a press above it', (table) => pressBeside(table, -8), `x\n\n${TABLE}`],
  ['a press below it', (table) => pressBeside(table, 40), `${TABLE}\n\nx`],
  ['the Tab key', () => view.focus(), `x\n\n${TABLE}`],
  ['a key that leaves it', () => userEvent.type(cell('r0c0'), '{ArrowUp}'), `x\n\n${TABLE}`],
])('a note that is only a table is written on after %s', async (_, go, left) => {
  await openNote(TABLE)
  view.contentDOM.style.paddingBlock = '50px'
  await go(view.dom.querySelector('.cm-live-table-container')!)
  await expect.poll(() => view.state.field(editorFocusField)).toBe(true)
  await userEvent.keyboard('x')
  expect(text()).toBe(left)
  expect(tables()).toBe(1)
})

test('what a method of input composes below a table is a paragraph, not a row', async () => {
  await openNote(`${TABLE}\n`)
  await putCursor(view.state.doc.length)
  const devtools = cdp()
  for (const text of ['n', 'ni']) {
    await devtools.send('Input.imeSetComposition', { text, selectionStart: 2, selectionEnd: 2 })
  }
  await devtools.send('Input.insertText', { text: '你' })
  await expect.poll(text).toBe(`${TABLE}\n\n你`)
  expect(tables()).toBe(1)
})

test('words typed below a table that was just pasted are a paragraph, not a row', async () => {
  await openNote('')
  await putCursor(0)
  view.dispatch(view.state.replaceSelection(`${TABLE}\n`))
  await userEvent.keyboard('then')
  expect(text()).toBe(`${TABLE}\n\nthen`)
  await expect.poll(tables).toBe(1)
})

test.each([
  ['below it', `${TABLE}\n`, 'Dear all,\nthis is new', `${TABLE}\n\nDear all,\nthis is new`],
  ['below it, with another table', `${TABLE}\n`, TABLE, `${TABLE}\n\n${TABLE}`],
  [
    'below it, with more rows',
    `${TABLE}\n`,
    '| 3 | 4 |\n| 5 | 6 |',
    `${TABLE}\n| 3 | 4 |\n| 5 | 6 |`,
  ],
  ['in front of it', TABLE, 'Dear all,\nthis is new', `Dear all,\nthis is new\n\n${TABLE}`],
  ['above it, with a list', `\n${TABLE}`, '- x\n- y', `- x\n- y\n\n${TABLE}`],
  ['above it, with another table', `\n${TABLE}`, TABLE, `${TABLE}\n\n${TABLE}`],
])('a table stays as it is when several lines are pasted %s', async (_, doc, pasted, left) => {
  await openNote(doc)
  await putCursor(doc.endsWith(TABLE) ? 0 : doc.length)
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', pasted)
  view.contentDOM.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  expect(text()).toBe(left)
})

test('a list pasted over a table, which was selected from below, leaves the line after it', async () => {
  await openNote(`x\n${TABLE}\n\ny\nz`)
  await putCursor(0)
  view.dispatch({ selection: { anchor: text().length - 2, head: 0 } })
  view.dispatch(view.state.replaceSelection('- a'), { userEvent: 'input.paste' })
  expect(text()).toBe('- a\nz')
})

test('a row above one of dashes stays in its table while that is typed', async () => {
  await openNote('')
  await putCursor(0)
  const keys = `${TABLE}\n| - | - |`.replaceAll('\n', '{Enter}')
  await userEvent.keyboard(`${keys}{ArrowUp}{ArrowLeft}{ArrowLeft}!`)
  expect(text()).toBe('| a | b |\n| --- | --- |\n| 1 | 2! |\n| - | - |')
})

test.each([TABLE, 'a | b\n--- | ---\n1 | 2'])(
  'the table %j stays text while it is typed',
  async (source) => {
    openNote('\n\nnext')
    await putCursor(0)
    await userEvent.keyboard(source.replaceAll('\n', '{Enter}'))
    expect([text(), tables()]).toEqual([`${source}\n\nnext`, 0])
    await userEvent.keyboard('{ArrowDown}')
    expect(tables()).toBe(0)
    await userEvent.keyboard('{ArrowDown}')
    await expect.poll(tables).toBe(1)
    view.dispatch({ selection: { anchor: 2 } })
    expect(view.state.selection.main.head).toBe(0)
  },
)

test('what is selected in a table that is being typed gives way to the next words', async () => {
  await openNote('')
  await putCursor(0)
  const back = '{ArrowLeft}{ArrowLeft}{Shift>}{ArrowLeft}{/Shift}'
  await userEvent.keyboard(`${TABLE.replaceAll('\n', '{Enter}')}${back}two`)
  expect(text()).toBe(TABLE.replace('2', 'two'))
  await userEvent.keyboard('{Control>}a{/Control}new')
  expect(text()).toBe('new')
})

test.each([
  ['a quotation', `> ${TABLE.replaceAll('\n', '\n> ')}`],
  ['a list', `- ${TABLE.replaceAll('\n', '\n  ')}`],
  ['code', `\`\`\`\n${TABLE}\n\`\`\``],
])('a table within %s stays text, which the cursor can enter', async (_, source) => {
  await openNote(source)
  await putCursor(12)
  expect([tables(), view.state.selection.main.head]).toEqual([0, 12])
})

test.each([
  ['above', '', 'below', 'above\n\nbelow'],
  ['above', '# x', 'below', 'above\n# x\nbelow'],
])('two presses of a key delete the table between %j and %j', async (above, next, below, left) => {
  await openNote(`${above}\n${TABLE}\n${next}\n${below}`)
  const place = above.length + TABLE.length + 2
  const marked = () => view.dom.querySelectorAll('.cm-table-pending-delete').length
  await putCursor(place)
  await userEvent.keyboard('{Backspace}')
  expect(marked()).toBe(1)
  await putCursor(place)
  expect(marked()).toBe(0)
  await userEvent.keyboard('{Backspace}{Backspace}')
  expect(text()).toBe(left)
})

const chooseInMenu = async (name: string) => {
  await userEvent.click(cell('r1c1'), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name }))
}

test.each([
  ['Insert row above', '| a | b |\n| --- | --- |\n|   |   |\n| 1 | 2 |', 'r1c1'],
  ['Insert row below', `${TABLE}\n|   |   |`, 'r2c1'],
  ['Insert column left', '| a |  | b |\n| --- | --- | --- |\n| 1 |  | 2 |', 'r1c1'],
  ['Insert column right', '| a | b |  |\n| --- | --- | --- |\n| 1 | 2 |  |', 'r1c2'],
  ['Delete row', '| a | b |\n| --- | --- |', 'r0c1'],
  ['Delete column', '| a |\n| --- |\n| 1 |', 'r1c0'],
  ['Delete table', '', undefined],
])('"%s" in the menu of a cell leaves %j, and goes on at %s', async (name, left, next) => {
  await openNote(`${TABLE}\n`)
  await chooseInMenu(name)
  expect([text(), inUse()]).toEqual([`${left}\n`, next])
})

test('a menu that is closed leaves the Escape key to the page', async () => {
  await openNote(TABLE)
  await chooseInMenu('Insert row above')
  const onEscape = vi.fn()
  document.addEventListener('keydown', onEscape, { once: true })
  await userEvent.keyboard('{Escape}')
  expect(onEscape).toHaveBeenCalled()
})

test('links in cells are offered while typed, open with a tap, and never run a script', async () => {
  const openWikilink = await openNote(
    '| a | b |\n| --- | --- |\n| [x](javascript:alert(1)) | [[Plan\\|p]] ![[p.png]] |\n| [[1]](https://a.example) | [![p](p.png)](https://a.example) |',
  )
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  await userEvent.click(cell('r1c0').querySelector('a')!)
  expect(open).not.toHaveBeenCalled()
  expect(cell('r1c0').textContent).toBe('x')
  await userEvent.click(cell('r1c1').querySelector('a')!)
  expect(openWikilink.mock.calls).toEqual([['Plan', { mode: 'replace' }]])
  expect(cell('r2c0').textContent).toBe('[1]')
  expect(cell('r2c1').querySelector('[data-src="p.png"]')).not.toBeNull()

  cell('r0c0').focus()
  await userEvent.keyboard('{End} [[[[plan')
  await userEvent.click(page.getByRole('option', { name: 'a/Planets.md' }))
  await userEvent.keyboard('!{Tab}')
  await expect.poll(() => cell('r0c0').querySelector('a')?.textContent).toBe('a/Planets.md')
  expect(text()).toMatch(/^\| a \[\[a\/Planets.md\]\]! +\| b /)
  expect(text()).toContain('| [[Plan\\|p]] ![[p.png]] |')
})

test('words behind a link that ends its cell stay outside the link', async () => {
  await openNote('| a | b |\n| --- | --- |\n| [[Plan]] | [x](y) |')
  for (const id of ['r1c0', 'r1c1']) {
    cell(id).focus()
    await userEvent.keyboard('{End} done')
  }
  expect(text()).toContain('| [[Plan]] done | [x](y) done |')
})

test('typing goes on behind a link or a picture when a step in the cell was undone', async () => {
  await openNote('| a | b |\n| --- | --- |\n| [[Plan]] | ![[p.png]] x |')
  for (const id of ['r1c0', 'r1c1']) {
    focusCell(cell(id), 'end')
    await userEvent.keyboard(`a${UNDO}b`)
  }
  expect(text()).toContain('| [[Plan]]b | ![[p.png]] xb |')
})

test.each([
  [
    'lines typed one by one',
    'x',
    '{Shift>}{Enter}{/Shift}a{Shift>}{Enter}{/Shift}b',
    'x<br>a<br>b',
  ],
  [
    'words in front of a link that begins a line',
    'x<br>[[Plan]]',
    '{ArrowLeft}a',
    'x<br>a[[Plan]]',
  ],
  [
    'lines in front of a link',
    '[[Plan]]',
    '{ArrowLeft}{Shift>}{Enter}{/Shift}a{Shift>}{Enter}{/Shift}b',
    '<br>a<br>b[[Plan]]',
  ],
  [
    'a link and a picture that were cut and pasted',
    'a [[Plan]] ![[p.png]]',
    '{Control>}ax{/Control}b{Control>}v{/Control}',
    'ba [[Plan]] ![[p.png]]',
  ],
  [
    'words in place of a line that was cut',
    'x',
    '{Shift>}{Enter}{/Shift}a{Shift>}{Home}{/Shift}{Control>}x{/Control}b',
    'x<br>b',
  ],
])('a cell takes %s', async (_, before, keys, after) => {
  await openNote(`| a |\n| --- |\n| ${before} |`)
  focusCell(cell('r1c0'), 'end')
  await userEvent.keyboard(keys)
  expect(text().split('\n')[2]?.trim()).toBe(`| ${after} |`)
})

test("a picture's markdown stays open in its cell while a part of it is cut and pasted", async () => {
  await openNote('| a |\n| --- |\n| x<br>![[p.png]] |')
  await userEvent.click(cell('r1c0').querySelector('.cm-table-image-wrapper')!)
  focusCell(cell('r1c0').querySelector<HTMLElement>('.cm-table-image-md')!, 'start')
  await userEvent.keyboard(
    '{Shift>}{ArrowRight}{ArrowRight}{ArrowRight}{/Shift}{Control>}xv{/Control}q',
  )
  expect(text()).toContain('| x<br>![[qp.png]] |')
})

test.each([
  ['keys', () => userEvent.keyboard('{Control>}a{/Control}')],
  // No key tells of that.
  ["a phone's menu", () => document.execCommand('selectAll')],
])(
  'what is typed over a whole note that begins or ends with a table, selected by %s, takes its place',
  async (_, selectAll) => {
    for (const [note, place] of [
      [`${TABLE}\n\nend`, TABLE.length + 2],
      [`begin\n\n${TABLE}`, 0],
    ] as const) {
      view?.destroy()
      await openNote(note)
      await putCursor(place)
      await selectAll()
      await expect.poll(() => view.state.selection.main.empty).toBe(false)
      await onSlowPhone(() => userEvent.keyboard('east'))
      expect(text()).toBe('east')
    }
  },
)

test('a press beside the lines of a note that begins with a table selects nothing', async () => {
  await openNote(`${TABLE}\n\nend`)
  view.contentDOM.style.paddingBlock = '50px'
  await putCursor(text().length)
  const y = view.contentDOM.clientHeight - 10
  await userEvent.click(view.contentDOM, { position: { x: 40, y }, button: 'right' })
  expect(view.state.selection.main.empty).toBe(true)
})

test('"Select all" in a cell takes the cell, not the note', async () => {
  await openNote(`x\n${TABLE}\n\ny`)
  await userEvent.click(cell('r1c0'))
  // As the menu of a phone does it: no key tells of that.
  document.execCommand('selectAll')
  await userEvent.keyboard('new')
  expect(text()).toBe('x\n| a   | b |\n| --- | --- |\n| new | 2 |\n\ny')
})

const REDO = ['{Control>}{Shift>}z{/Shift}{/Control}', '{Control>}y{/Control}']

test('undo and redo lead step by step through rows, cells and the text beside the table', async () => {
  await openNote(`x\n${TABLE}\n\ny`)
  const steps = [text()]
  const work = async (keys: string) => {
    await userEvent.keyboard(keys)
    if (text() !== steps.at(-1)) steps.push(text())
  }
  await putCursor(1)
  await work('!')
  await userEvent.click(cell('r1c1'))
  for (const keys of ['{End}one', '{Enter}', 'two', '{Tab}', 'three', '{Enter}', 'four']) {
    await work(keys)
  }
  for (const step of steps.slice(0, -1).reverse()) {
    await userEvent.keyboard(UNDO)
    expect(text()).toBe(step)
  }
  for (const [index, step] of steps.slice(1).entries()) {
    await userEvent.keyboard(REDO[index % 2]!)
    expect(text()).toBe(step)
  }
})
