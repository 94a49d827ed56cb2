import { EditorSelection, EditorState, type Extension, Prec } from '@codemirror/state'
import { EditorView, type KeyBinding, keymap } from '@codemirror/view'
import { focusCell } from './cell-caret'
import { cellsOf, JOINS_LAST_STEP } from './drawn-table'
import {
  drawnTableAt,
  liveTableField,
  type TableRange,
  tableAdjacentTo,
  tableRangeAt,
} from './table-field'

/**
 * Moves of the cursor end beside a drawn table, never in the source behind it. What is typed goes
 * where it was typed.
 */
const liveTableSelectionFilter = EditorState.transactionFilter.of((transaction) => {
  const { selection, docChanged, startState: state } = transaction
  if (!selection || docChanged || state.field(liveTableField).size === 0) return transaction
  const ranges = selection.ranges.map((range) => {
    const [anchor, head] = [beside(state, range.anchor), beside(state, range.head)]
    return anchor === range.anchor && head === range.head
      ? range
      : EditorSelection.range(anchor, head)
  })
  if (ranges.every((range, index) => range === selection.ranges[index])) return transaction
  return [transaction, { selection: EditorSelection.create(ranges, selection.mainIndex) }]
})

function beside(state: EditorState, place: number): number {
  const table = tableRangeAt(state, place)
  if (!table) return place
  const isNearStart = place - table.from <= table.to - place
  return isNearStart ? Math.max(0, table.from - 1) : Math.min(state.doc.length, table.to + 1)
}

/**
 * A line directly below a table is a row of it, whatever it says. Who types there means a paragraph,
 * which takes an empty line between.
 */
function separateFromTable(view: EditorView): void {
  const { state, composing } = view
  const line = state.doc.lineAt(state.selection.main.head)
  if (composing || !line.text.trim() || line.text.includes('|')) return
  if (!tableAdjacentTo(state, line.from, 'before')) return
  const changes = { from: line.from, insert: state.lineBreak }
  view.dispatch({ changes, userEvent: JOINS_LAST_STEP })
}

const textBelowTable: Extension = [
  EditorView.updateListener.of(({ view, transactions }) => {
    if (transactions.some((it) => it.docChanged && it.isUserEvent('input'))) separateFromTable(view)
  }),
  // A word that is being composed must stay where it is.
  EditorView.domEventObservers({
    compositionend: (_, view) => void setTimeout(() => separateFromTable(view)),
  }),
]

/** From the line beside a table into its nearest cell. */
function enterTable(view: EditorView, table: TableRange | null, at: 'start' | 'end'): boolean {
  const drawn = table && drawnTableAt(view, table.from)
  const cell = drawn && cellsOf(drawn).at(at === 'start' ? 0 : -1)
  if (!cell) return false
  focusCell(cell, at)
  return true
}

const whenCursor =
  (run: (view: EditorView, place: number) => boolean) =>
  (view: EditorView): boolean => {
    const { main } = view.state.selection
    return main.empty && run(view, main.head)
  }

/** A long line takes several rows; only the outermost is beside the table. */
const leavesLine = (view: EditorView, forward: boolean) => {
  const { main } = view.state.selection
  const line = view.state.doc.lineAt(main.head)
  const { head } = view.moveVertically(main, forward)
  return head < line.from || head > line.to || head === main.head
}

const ENTERING_KEYS: KeyBinding[] = [
  {
    key: 'ArrowUp',
    run: whenCursor((view, place) => {
      const table = tableAdjacentTo(view.state, view.state.doc.lineAt(place).from, 'before')
      return table !== null && leavesLine(view, false) && enterTable(view, table, 'end')
    }),
  },
  {
    key: 'ArrowDown',
    run: whenCursor((view, place) => {
      const table = tableAdjacentTo(view.state, view.state.doc.lineAt(place).to, 'after')
      return table !== null && leavesLine(view, true) && enterTable(view, table, 'start')
    }),
  },
  {
    key: 'ArrowLeft',
    run: whenCursor((view, place) =>
      enterTable(view, tableAdjacentTo(view.state, place, 'before'), 'end'),
    ),
  },
  {
    key: 'ArrowRight',
    run: whenCursor((view, place) =>
      enterTable(view, tableAdjacentTo(view.state, place, 'after'), 'start'),
    ),
  },
]

/** Where a note ends with a table, a press below it begins a new line. */
const pressBelowLastTable = EditorView.domEventHandlers({
  mousedown(event, view) {
    const { state, contentDOM } = view
    const end = state.doc.length
    const last = (contentDOM.lastElementChild ?? contentDOM).getBoundingClientRect()
    if (event.clientY <= last.bottom || !tableRangeAt(state, end)) return false
    event.preventDefault()
    view.focus()
    view.dispatch({
      changes: { from: end, insert: '\n' },
      selection: { anchor: end + 1 },
      scrollIntoView: true,
      userEvent: 'input',
    })
    return true
  },
})

export const tableCursor: Extension = [
  liveTableSelectionFilter,
  textBelowTable,
  Prec.high(keymap.of(ENTERING_KEYS)),
  pressBelowLastTable,
  // A change that is undone from within a cell must not scroll to the cursor, which is elsewhere.
  EditorView.scrollHandler.of(({ contentDOM }) => {
    const focused = document.activeElement
    return focused !== contentDOM && contentDOM.contains(focused)
  }),
]
