import { type EditorState, type Extension, Prec, StateEffect, StateField } from '@codemirror/state'
import { EditorView, keymap } from '@codemirror/view'
import { drawnTableAt, type TableRange, tableAdjacentTo } from './table-field'

const markTablePendingDelete = StateEffect.define<TableRange>()

/** The table that the next Backspace or Delete takes away. Anything else takes that back. */
const pendingTableDeleteField = StateField.define<TableRange | null>({
  create: () => null,
  update(pending, { docChanged, selection, effects }) {
    const marked = effects.find((effect) => effect.is(markTablePendingDelete))
    if (marked) return marked.value
    return docChanged || selection ? null : pending
  },
})

const PENDING_DELETE = 'cm-table-pending-delete'

const pendingTableMarker = EditorView.updateListener.of(({ startState, state, view }) => {
  const pending = state.field(pendingTableDeleteField)
  if (pending === startState.field(pendingTableDeleteField, false)) return
  for (const table of view.contentDOM.querySelectorAll(`.${PENDING_DELETE}`)) {
    table.classList.remove(PENDING_DELETE)
  }
  if (pending) drawnTableAt(view, pending.from)?.classList.add(PENDING_DELETE)
})

/** The first press marks the table beside the cursor, the second deletes it. */
const deleteTable =
  (side: 'before' | 'after') =>
  (view: EditorView): boolean => {
    const { state } = view
    const { main } = state.selection
    const table = main.empty ? tableAdjacentTo(state, main.head, side) : null
    if (!table) return false
    const isPending = state.field(pendingTableDeleteField)?.from === table.from
    view.dispatch(
      isPending
        ? { changes: linesOf(state, table), userEvent: 'delete', scrollIntoView: true }
        : { effects: markTablePendingDelete.of(table) },
    )
    return true
  }

/** With a line break on each side, but what stands above must not run into what is below. */
function linesOf({ doc }: EditorState, { from, to }: TableRange): TableRange {
  if (to === doc.length) return { from: Math.max(0, from - 1), to }
  const hasTextAbove = from > 0 && doc.lineAt(from - 1).length > 0
  return { from: hasTextAbove ? from : Math.max(0, from - 1), to: to + 1 }
}

export const tableDeletion: Extension = [
  pendingTableDeleteField,
  pendingTableMarker,
  Prec.high(
    keymap.of([
      { key: 'Backspace', run: deleteTable('before') },
      { key: 'Delete', run: deleteTable('after') },
    ]),
  ),
]
