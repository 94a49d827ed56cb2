import { selectAll } from '@codemirror/commands'
import { EditorSelection, EditorState, type Extension, Prec } from '@codemirror/state'
import { EditorView, type KeyBinding, keymap } from '@codemirror/view'
import { cursorLineAt } from '../editor/note-text'
import { focusCell } from './cell-caret'
import { cellsOf } from './drawn-table'
import {
  drawnTableAt,
  liveTableField,
  type TableRange,
  tableAdjacentTo,
  tableRangeAt,
} from './table-field'
import { textBesideTable } from './text-beside-table'

/**
 * Moves of the cursor end beside a drawn table, never in the source behind it. What is typed goes
 * where it was typed. Where the note begins or ends with the table, it gets a line there.
 */
const liveTableSelectionFilter = EditorState.transactionFilter.of((transaction) => {
  const { selection, docChanged, startState: state } = transaction
  if (!selection || docChanged || state.field(liveTableField).size === 0) return transaction
  const { empty, head } = selection.main
  const place = beside(state, head)
  if (empty && tableRangeAt(state, place)) {
    const line = cursorLineAt(place === 0 ? 'above' : 'below', state)
    return [transaction, { ...line, sequential: true }]
  }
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

/** Browsers know no place beside a table that begins or ends what they should select. */
const selectionFromTable = EditorView.domEventHandlers({
  // "Select all" in a phone's menu would select nothing. It begins at the whole text, as only a press
  // beside the lines does otherwise.
  selectstart({ target }, view) {
    const { contentDOM, state } = view
    const isWhole = target === contentDOM && !contentDOM.matches(':active')
    const hasOuterTable = tableRangeAt(state, 0) ?? tableRangeAt(state, state.doc.length)
    return isWhole && hasOuterTable !== null && selectAll(view)
  },
})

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

/** A press above the first table or below the last one, where the note has nothing else. */
const pressBesideOuterTable: Extension = [
  EditorView.domEventHandlers({
    mousedown({ clientY }, view) {
      const { state, contentDOM } = view
      const { firstElementChild: first, lastElementChild: last } = contentDOM
      const isAbove = first && clientY < first.getBoundingClientRect().top
      const isBelow = last && clientY > last.getBoundingClientRect().bottom
      const anchor = isAbove ? 0 : state.doc.length
      if (!(isAbove || isBelow) || !tableRangeAt(state, anchor)) return false
      view.focus()
      view.dispatch({ selection: { anchor }, scrollIntoView: true })
      return true
    },
  }),
  EditorView.contentAttributes.compute(
    [liveTableField],
    (state): Record<string, string> =>
      tableRangeAt(state, 0) ? { class: 'cm-begins-with-table' } : {},
  ),
]

export const tableCursor: Extension = [
  liveTableSelectionFilter,
  textBesideTable,
  selectionFromTable,
  Prec.high(keymap.of(ENTERING_KEYS)),
  pressBesideOuterTable,
  // A change that is undone from within a cell must not scroll to the cursor, which is elsewhere.
  EditorView.scrollHandler.of(({ contentDOM }) => {
    const focused = document.activeElement
    return focused !== contentDOM && contentDOM.contains(focused)
  }),
]
