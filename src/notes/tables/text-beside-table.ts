import type { EditorState, Extension, Line } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { syntaxUpTo } from '../editor/late-syntax'
import { JOINS_LAST_STEP } from './drawn-table'
import { tableAdjacentTo } from './table-field'

/**
 * A line directly below a table is a row of it, whatever it says. Who writes there means a paragraph or
 * another table, which takes an empty line between. So does who writes in front of the table that begins
 * the note. Of several lines that are pasted, the first is below the table, the last in front of it.
 */
function separateFromTable(view: EditorView, begin = view.state.selection.main.head): void {
  const { state, composing } = view
  const { head } = state.selection.main
  const first = state.doc.lineAt(begin)
  if (composing || !first.text.trim()) return
  if (first.number === 1 && isInFrontOfTable(state, head)) {
    const changes = { from: head, insert: state.lineBreak.repeat(2) }
    view.dispatch({ changes, userEvent: JOINS_LAST_STEP })
  } else if (!isRow(state, first) && isBelowTable(state, first)) {
    const changes = { from: first.from, insert: state.lineBreak }
    view.dispatch({ changes, userEvent: JOINS_LAST_STEP })
  }
}

const lineBelow = ({ doc }: EditorState, { number }: Line): string =>
  number < doc.lines ? doc.line(number + 1).text : ''

const hasDashesBelow = (state: EditorState, line: Line): boolean =>
  /^(?=.*-)(?=.*\|)[\s|:-]+$/.test(lineBelow(state, line))

/** The head of another table brings its dashes along. Those that stood there may be a row as well. */
function isRow(state: EditorState, line: Line): boolean {
  const isHead = line.to < state.selection.main.head && hasDashesBelow(state, line)
  return line.text.includes('|') && !isHead
}

/**
 * Also where the table shows its source, as when it was just pasted: if its rows stand between bars,
 * the next one begins with a bar too.
 */
function isBelowTable(state: EditorState, { from, number }: Line): boolean {
  if (tableAdjacentTo(state, from, 'before')) return true
  const above = state.doc.line(Math.max(1, number - 1))
  if (above.from === from || !/^\|.*\|\s*$/.test(above.text)) return false
  const tree = syntaxUpTo(state, above.to)
  for (let node = tree?.resolveInner(above.from, 1); node; node = node.parent ?? undefined) {
    if (node.name === 'Table') return true
  }
  return false
}

/** With the cursor there, the table shows its source. */
function isInFrontOfTable(state: EditorState, head: number): boolean {
  const line = state.doc.lineAt(head)
  const isBeforeBar = head > line.from && line.text.indexOf('|') === head - line.from
  return isBeforeBar && line.text.trimEnd().endsWith('|') && hasDashesBelow(state, line)
}

/** What would take lines directly below it for its own: an item, a quote, a row. */
const TAKES_LINES_IN = /^\s*(?:(?:[-+*]|\d{1,9}[.)])\s|>)|\|/

/** A table stays one where a list, a quote or another table is written on the line above it. */
function separateTableBelow(view: EditorView, before: EditorState): void {
  const { state, composing } = view
  const line = state.doc.lineAt(state.selection.main.head)
  if (composing || !TAKES_LINES_IN.test(line.text)) return
  const { to } = before.doc.lineAt(before.selection.main.to)
  const isAbove = tableAdjacentTo(before, to, 'after') !== null
  if (!isAbove || !lineBelow(state, line).trim()) return
  const changes = { from: line.to, insert: state.lineBreak }
  view.dispatch({ changes, userEvent: JOINS_LAST_STEP })
}

export const textBesideTable: Extension = [
  EditorView.updateListener.of(({ view, transactions, changes, startState, state }) => {
    if (!transactions.some((it) => it.docChanged && it.isUserEvent('input'))) return
    const { empty, head } = state.selection.main
    // What is selected within new brackets gives way to the next letter.
    if (!empty) return
    changes.iterChangedRanges((_fromA, _toA, from, to) => {
      // The cursor is elsewhere while the user writes in a cell.
      if (head < from || head > to) return
      separateTableBelow(view, startState)
      separateFromTable(view, from)
    })
  }),
  // A word that is being composed must stay where it is.
  EditorView.domEventObservers({
    compositionend: (_, view) => void setTimeout(() => separateFromTable(view)),
  }),
]
