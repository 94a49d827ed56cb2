import { redo, undo } from '@codemirror/commands'
import type { EditorView } from '@codemirror/view'
import { belongsToInputMethod } from '@/foundation/layout/input-method'
import { focusCell, isCaretAtEdge, isCaretInEdgeRow, selectCell } from './cell-caret'
import { closeLinkPopup } from './cell-link-popup'
import {
  cellAt,
  cellsOf,
  commitCell,
  editTable,
  endStep,
  goOnAt,
  insertInCell,
  placeOf,
  rangeOf,
  tableOf,
} from './drawn-table'
import { insertRow } from './table-edits'

const SELECTED = 'cm-image-selected'
const PENDING_DELETE = 'cm-image-pending-delete'

export function unmarkImages(root: HTMLElement): void {
  for (const image of root.querySelectorAll(`.${SELECTED}, .${PENDING_DELETE}`)) {
    image.classList.remove(SELECTED, PENDING_DELETE)
  }
}

export function handleCellKey(event: KeyboardEvent, cell: HTMLElement, view: EditorView): void {
  if (event.target instanceof Element && event.target.closest('.cm-table-image-md')) {
    if (event.key !== 'Enter' || belongsToInputMethod(event)) return
    event.preventDefault()
    cell.focus()
  } else if (deletesImage(event, cell, view) || act(event, cell, view)) {
    event.preventDefault()
  }
}

/** The first press marks the chosen picture, the second deletes it. */
function deletesImage({ key }: KeyboardEvent, cell: HTMLElement, view: EditorView): boolean {
  const isDelete = key === 'Backspace' || key === 'Delete'
  const pending = isDelete && cell.querySelector(`.${PENDING_DELETE}`)
  if (pending) {
    pending.remove()
    commitCell(cell, view)
    return true
  }
  const selected = isDelete && cell.querySelector(`.${SELECTED}`)
  unmarkImages(cell)
  if (selected) selected.classList.add(PENDING_DELETE)
  return selected !== false && selected !== null
}

/** False when the key does what it does in any text. */
function act(event: KeyboardEvent, cell: HTMLElement, view: EditorView): boolean {
  const { key, shiftKey } = event
  if (belongsToInputMethod(event)) return false
  if (key === 'Escape') return closeLinkPopup()
  if (event.metaKey || event.ctrlKey) {
    if (key.toLowerCase() === 'z') undoInCell(cell, view, shiftKey ? redo : undo)
    else if (key === 'y') undoInCell(cell, view, redo)
    else if (key === 'a') selectCell(cell)
    else return false
    return true
  }
  switch (key) {
    case 'Enter':
      if (shiftKey) insertInCell(cell, '\n', view)
      else goToNextRow(cell, view)
      return true
    case 'Tab':
      goToCellBeside(cell, view, shiftKey ? -1 : 1)
      return true
    case 'ArrowUp':
      return isCaretInEdgeRow(cell, 'before') && goToRow(cell, view, -1)
    case 'ArrowDown':
      return isCaretInEdgeRow(cell, 'after') && goToRow(cell, view, 1)
    case 'ArrowLeft':
      return isCaretAtEdge(cell, 'before') && leaveSideways(cell, view, -1)
    case 'ArrowRight':
      return isCaretAtEdge(cell, 'after') && leaveSideways(cell, view, 1)
    default:
      return false
  }
}

export function undoInCell(cell: HTMLElement, view: EditorView, command: typeof undo): void {
  const table = tableOf(cell)
  const { row, column } = placeOf(cell)
  endStep(cell)
  command(view)
  // Without the caret in the table, the next press of the same keys would reach nobody.
  if (table && !cell.isConnected) goOnAt(table, row, column, view)
}

/** Below the last row there is always another one. */
export function goToNextRow(cell: HTMLElement, view: EditorView): void {
  const table = tableOf(cell)
  if (!table) return
  const { row, column } = placeOf(cell)
  if (!cellAt(table, row + 1, 0)) editTable(table, view, insertRow(row + 1))
  const next = cellAt(table, row + 1, column) ?? cellAt(table, row + 1, 0)
  if (next) focusCell(next, 'end')
}

function goToCellBeside(cell: HTMLElement, view: EditorView, step: 1 | -1): void {
  const table = tableOf(cell)
  if (!table) return
  const cells = cellsOf(table)
  const next = cells[cells.indexOf(cell) + step]
  if (next) focusCell(next, 'end')
  else if (step > 0) {
    const { row } = placeOf(cell)
    editTable(table, view, insertRow(row + 1))
    const first = cellAt(table, row + 1, 0)
    if (first) focusCell(first, 'start')
  }
}

function goToRow(cell: HTMLElement, view: EditorView, step: 1 | -1): true {
  const table = tableOf(cell)
  const { row, column } = placeOf(cell)
  const next = table && cellAt(table, row + step, column)
  if (next) focusCell(next, step < 0 ? 'start' : 'end')
  else if (table) leaveTable(table, view, step)
  return true
}

function leaveSideways(cell: HTMLElement, view: EditorView, step: 1 | -1): true {
  const table = tableOf(cell)
  const cells = table ? cellsOf(table) : []
  const next = cells[cells.indexOf(cell) + step]
  if (next) focusCell(next, step < 0 ? 'end' : 'start')
  else if (table) leaveTable(table, view, step)
  return true
}

/** To the line beside the table. */
function leaveTable(table: HTMLElement, view: EditorView, step: 1 | -1): void {
  const { from, to } = rangeOf(table, view)
  const anchor = step < 0 ? Math.max(0, from - 1) : Math.min(to + 1, view.state.doc.length)
  view.focus()
  view.dispatch({ selection: { anchor }, scrollIntoView: true })
}
