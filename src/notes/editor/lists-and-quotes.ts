import { indentLess } from '@codemirror/commands'
import { deleteMarkupBackward, insertNewlineContinueMarkupCommand } from '@codemirror/lang-markdown'
import { type EditorState, type Extension, type Line, Prec, StateField } from '@codemirror/state'
import { type Command, EditorView, keymap } from '@codemirror/view'
import { endsFrontMatter } from '@/vault/text/front-matter'
import { JOINS_LAST_STEP } from '../tables/drawn-table'
import { readAroundCursor, syntaxUpTo } from './late-syntax'

/**
 * Words directly below a list or a quote belong to its last paragraph, though they look like one of
 * their own. Who begins them on an empty line means that, and gets an empty line between.
 */
function separateFromAbove(view: EditorView, line: Line): void {
  const { state, composing } = view
  const { empty, head } = state.selection.main
  // What is selected within new brackets gives way to the next letter.
  if (composing || !empty || !continuesAbove(state, line) || isProperty(state, line)) return
  // Several lines may have been pasted.
  const last = state.doc.lineAt(head)
  const changes = state.changes([
    { from: line.from, insert: state.lineBreak },
    // An item below would become a part of the new paragraph.
    { from: last.to, insert: last.text && isFollowed(state, last) ? state.lineBreak : '' },
  ])
  const anchor = changes.mapPos(head, head === line.from ? 1 : -1)
  view.dispatch({ changes, selection: { anchor }, userEvent: JOINS_LAST_STEP })
}

const isFollowed = ({ doc }: EditorState, { number }: Line) =>
  number < doc.lines && doc.line(number + 1).text.trim() !== ''

/** Each letter asks, so only where this holds is it worth waiting for the editor to read that far. */
function mayContinueAbove({ doc }: EditorState, { number }: Line): boolean {
  for (let above = number - 1; above > 0; above--) {
    const { text } = doc.line(above)
    if (!text.trim()) return false
    if (/^(?:[\s>*+-]|\d{1,9}[.)])/.test(text)) return true
  }
  return false
}

function continuesAbove(state: EditorState, line: Line): boolean {
  // What is indented, or has the mark of the quote, is meant to go on.
  if (!line.text || /^[ \t>]/.test(line.text) || !mayContinueAbove(state, line)) return false
  const tree = syntaxUpTo(state, line.to)
  for (let node = tree?.resolveInner(line.from, 1); node?.parent; node = node.parent) {
    if (/^(ListItem|Blockquote)$/.test(node.parent.name)) return node.from < line.from
    // The page takes a table there for more words of the item, though the editor draws it.
    if (node.name === 'Table') return node.from === line.from
  }
  return false
}

/** Front matter, whose last line may still have to be written, has no gaps between its lines. */
function isProperty({ doc }: EditorState, { number }: Line): boolean {
  if (doc.line(1).text.trim() !== '---') return false
  return ![...doc.iterLines(2, number)].some(endsFrontMatter)
}

/** Where the line begins that was empty until the user typed there; until the cursor has left it. */
const begunLineField = StateField.define<number | null>({
  create: () => null,
  update(begun, transaction) {
    const { from, text } = cursorLine(transaction.startState)
    const begins = transaction.isUserEvent('input') && !text.trim()
    return begins || begun === from ? transaction.changes.mapPos(from, -1) : null
  },
})

const cursorLine = ({ doc, selection }: EditorState) => doc.lineAt(selection.main.head)

const NUMBER = /^\d{1,9}[.)]?$/

/** Not yet at a number, which may become that of another item. */
function separateBegunLine(view: EditorView, isWhole = false): void {
  const begun = view.state.field(begunLineField)
  if (begun === null) return
  const line = view.state.doc.lineAt(begun)
  if (isWhole || !NUMBER.test(line.text)) separateFromAbove(view, line)
}

const textBelow: Extension = [
  begunLineField,
  EditorView.updateListener.of(({ view, transactions }) => {
    if (transactions.some((it) => it.docChanged && it.isUserEvent('input'))) separateBegunLine(view)
  }),
  // A word that is being composed must stay where it is.
  EditorView.domEventObservers({
    compositionend: (_, view) => void setTimeout(() => separateBegunLine(view)),
  }),
]

const continueMarkup = insertNewlineContinueMarkupCommand({ nonTightLists: false })

const beginNextLine: Command = (view) => {
  separateBegunLine(view, true)
  readAroundCursor(view)
  return continueMarkup(view)
}

const ITEM_MARK = /^([ \t]*)(?:[-+*]|\d{1,9}[.)]) (?:\[[ x]\] )?$/i

const ONLY_MARKS = /^[ \t>]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+)*(?:\[[ x]\][ \t]+)?$/i

/** Directly behind the mark of an item: one level out, and at last out of the list. */
const leaveItem: Command = (view) => {
  const { head } = view.state.selection.main
  const { from } = view.state.doc.lineAt(head)
  const before = view.state.sliceDoc(from, head)
  // A key that only deletes a letter need not wait.
  if (!ONLY_MARKS.test(before)) return false
  readAroundCursor(view)
  const { state } = view
  const mark = ITEM_MARK.exec(before)
  if (!mark) {
    if (!deleteMarkupBackward(view)) return false
  } else {
    const isItem = deleteMarkupBackward({ state, dispatch: () => {} })
    if (!isItem) return false
    if (mark[1]) return indentLess(view)
    view.dispatch({ changes: { from, to: head }, scrollIntoView: true, userEvent: 'delete' })
  }
  separateFromAbove(view, cursorLine(view.state))
  return true
}

const BEGINNING = /^([\s>]*)((?:[-+*]|\d{1,9}[.)]) )?/

/** A further line of the same paragraph, in an item or a quote. */
const breakLine: Command = (view) => {
  readAroundCursor(view)
  const { state } = view
  if (!continueMarkup({ state, dispatch: () => {} })) return false
  const [, outside = '', mark = ''] = BEGINNING.exec(cursorLine(state).text) ?? []
  const text = state.lineBreak + outside + ' '.repeat(mark.length)
  view.dispatch(state.replaceSelection(text), { scrollIntoView: true, userEvent: 'input' })
  return true
}

/** How the keys answer in lists and quotes. */
export const listsAndQuotes: Extension = [
  textBelow,
  Prec.high(
    keymap.of([
      { key: 'Enter', run: beginNextLine, shift: breakLine },
      { key: 'Backspace', run: leaveItem },
    ]),
  ),
]
