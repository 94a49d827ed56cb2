import { EditorState } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { livePreviewExtensions } from './live-preview'
import { editorFocusField, editorFocusTracker, noteReaderFacet } from './live-state'

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
const NOTES: Record<string, string[]> = {
  Plan: ['Plan.md'],
  Daily: ['a/Daily.md', 'b/Daily.md'],
  'scan.pdf': ['scan.pdf'],
}

let view: EditorView
afterEach(() => view.destroy())

function openNote(doc: string) {
  const openWikilink = vi.fn()
  const extensions = [
    editorFocusField,
    editorFocusTracker,
    noteReaderFacet.of(
      async () => '---\na: b\n---\n# The plan\nintro\n## Goals\n\nto win\nto rest',
    ),
    livePreviewExtensions(
      openWikilink,
      async (source) => (source === 'gone.png' ? null : PIXEL),
      (target) => NOTES[target.split('#')[0] ?? ''] ?? [],
    ),
  ]
  view = new EditorView({ parent: document.body, state: EditorState.create({ doc, extensions }) })
  return openWikilink
}

const shown = () =>
  [...view.contentDOM.querySelectorAll('.cm-line')].map((line) => line.textContent).join('\n')

const putCursor = (anchor: number) => {
  view.focus()
  view.dispatch({ selection: { anchor } })
}

test.each([
  ['## A *heading*', 'A *heading*'],
  ['**a b** and *c*, ***d***, 2 * 3 * 4', 'a b and c, *d*, 2 * 3 * 4'],
  ['* one *two*\n`**x** [[Plan]]`', '* one two\n`**x** [[Plan]]`'],
  ['[[Plan#Goals]], [[Plan|p]], [[#Top]], [[ ]]', 'Plan › Goals, p, Top, [[ ]]'],
  ['from $5 to $10', 'from $5 to $10'],
  ['```\n# x [[Plan]]\n```\n[[Plan]]', '```\n# x [[Plan]]\n```\nPlan'],
  ['>[!tip] Go **on**\n> see [[Plan]]\n> [!note]', '🔥Go **on**\nsee Plan\n[!note]'],
  ['> [!note]- Later\n> unseen\n\nseen', '✎Later›\n\nseen'],
  ['$$\nnever closed\n# x', '$$\nnever closed\nx'],
])('%j is shown as %j, and as written where the cursor is', async (source, drawn) => {
  openNote(source)
  expect(shown()).toBe(drawn)
  view.focus()
  view.dispatch({ selection: { anchor: 0, head: source.length } })
  await expect.poll(shown).toBe(source)
})

test('a folded callout opens with a tap, and stays so while text moves it', async () => {
  openNote('x\n> [!note]- Later\n> body')
  const title = () => view.dom.querySelector<HTMLElement>('button.cm-callout-title')
  title()?.click()
  expect(shown()).toBe('x\n✎Later⌄\nbody')
  view.dispatch({ changes: { from: 0, insert: 'new\n' } })
  expect(shown()).toBe('new\nx\n✎Later⌄\nbody')
  title()?.click()
  expect(shown()).toBe('new\nx\n✎Later›')
})

test('a tapped link opens its note; embedded notes show their first words, other files their names', async () => {
  const openWikilink = openNote(
    '[[Plan#Goals]]\n![[Plan#goals]]\n![[Daily]]\n![[Nowhere]]\n![[scan.pdf]]',
  )
  const links = [...view.dom.querySelectorAll('.cm-wikilink-rendered')]
  expect(links.map((link) => link.textContent)).toEqual(['Plan › Goals', 'scan.pdf'])
  view.dom.querySelector<HTMLElement>('.cm-wikilink-rendered')?.click()
  expect(openWikilink.mock.calls).toEqual([['Plan#Goals', { mode: 'replace' }]])
  const cards = () => [...view.dom.querySelectorAll('.cm-note-embed')].map((it) => it.textContent)
  await expect
    .poll(cards)
    .toEqual([
      'The plan#goalsto win\nto rest',
      'DailySeveral notes have this name',
      'NowhereNote not found',
    ])
})

test('a picture is drawn as wide as its embed says, in a table too', async () => {
  openNote('![[a.png|90]]\n\n| a |\n| --- |\n| ![[b.png\\|A boat]] |\n')
  const drawn = () =>
    [...view.dom.querySelectorAll<HTMLImageElement>('.cm-image-inline')].map((image) => [
      image.alt,
      image.style.maxWidth,
    ])
  await expect.poll(drawn).toEqual([
    ['a.png', 'min(100%, 90px)'],
    ['A boat', ''],
  ])
})

test('the markdown of a picture is edited at the picture, and stays as it is otherwise', async () => {
  openNote('![a.png](a.png) end')
  // A tap on selected text takes no focus.
  const tap = (label: HTMLElement) => {
    label.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
    label.click()
  }
  const edit = async (press: (label: HTMLElement) => unknown, keys: string) => {
    await expect.poll(() => view.dom.querySelector('.cm-image-inline')).not.toBeNull()
    view.dom.querySelector('.cm-image-preview')?.dispatchEvent(new MouseEvent('mousedown'))
    const label = view.dom.querySelector<HTMLElement>('.cm-table-image-md')!
    await press(label)
    await userEvent.keyboard(keys)
    await expect.poll(() => label.contentEditable).toBe('false')
  }
  await edit(userEvent.click, '{Enter}, typed on,')
  expect(view.state.doc.toString()).toBe('![a.png](a.png), typed on, end')
  await edit(tap, '{Control>}a{/Control}![[[[b.png]]{Enter}!')
  await expect.poll(() => view.state.doc.toString()).toBe('![[b.png]]!, typed on, end')
})

test('Backspace behind a picture marks it first; anything else takes the mark back', async () => {
  openNote('a ![](p.png)![[gone.png]]')
  await expect.poll(() => view.dom.querySelectorAll('.cm-image-inline').length).toBe(1)
  await expect.poll(shown).toContain('Image not found: gone.png')

  const marked = () => view.dom.querySelectorAll('.cm-image-pending-delete').length > 0
  const end = view.state.doc.length
  putCursor(end)
  await userEvent.keyboard('{Backspace}')
  expect(marked()).toBe(true)
  putCursor(end)
  expect(marked()).toBe(false)
  await userEvent.keyboard('{Backspace}{Backspace}')
  expect(view.state.doc.toString()).toBe('a ![](p.png)')

  putCursor(2)
  await userEvent.keyboard('{Backspace}')
  await expect.poll(() => view.state.doc.toString()).toBe('a![](p.png)')
  view.dom.querySelector('.cm-image-preview')?.dispatchEvent(new MouseEvent('mousedown'))
  expect(view.state.selection.main).toMatchObject({ from: 1, to: 11 })
})
