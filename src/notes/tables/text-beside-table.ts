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
  if (first.number === 1 && isInFrontOfTable(state.doc.lineAt(head), head)) {
    const changes = { from: head, insert: state.lineBreak.repeat(2) }
    view.dispatch({ changes, userEvent: JOINS_LAST_STEP })
  } else if (!isRow(state, first) && isBelowTable(state, first)) {
    const changes = { from: first.from, insert: state.lineBreak }
    view.dispatch({ changes, userEvent: JOINS_LAST_STEP })
  }
}

/** The head of another table has dashes below it. */
function isRow({ doc }: EditorState, { text, number }: Line): boolean {
  const below = number < doc.lines ? doc.line(number + 1).text : ''
  return text.includes('|') && !/^(?=.*-)(?=.*\|)[\s|:-]+$/.test(below)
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
const isInFrontOfTable = ({ from, text }: Line, head: number) =>
  /^[^|]+$/.test(text.slice(0, head - from)) && /^\|.*\|\s*$/.test(text.slice(head - from))

/** What would take lines directly below it for its own: an item, a quote, a row. */
const TAKES_LINES_IN = /^\s*(?:(?:[-+*]|\d{1,9}[.)])\s|>)|\|/

/** A table stays one where a list, a quote or another table is written on the line above it. */
function separateTableBelow(view: EditorView, before: EditorState): void {
  const { state, composing } = view
  const line = state.doc.lineAt(state.selection.main.head)
  if (composing || !TAKES_LINES_IN.test(line.text)) return
  const { to } = before.doc.lineAt(before.selection.main.head)
  const isAbove = tableAdjacentTo(before, to, 'after') !== null
  if (!isAbove || !state.doc.line(line.number + 1).text.trim()) return
  const changes = { from: line.to, insert: state.lineBreak }
  view.dispatch({ changes, userEvent: JOINS_LAST_STEP })
}

export const textBesideTable: Extension = [
  EditorView.updateListener.of(({ view, transactions, changes, startState }) => {
    if (!transactions.some((it) => it.docChanged && it.isUserEvent('input'))) return
    separateTableBelow(view, startState)
    let begin: number | undefined
    changes.iterChangedRanges((_fromA, _toA, from) => {
      begin ??= from
    })
    separateFromTable(view, begin)
  }),
  // A word that is being composed must stay where it is.
  EditorView.domEventObservers({
    compositionend: (_, view) => void setTimeout(() => separateFromTable(view)),
  }),
]
