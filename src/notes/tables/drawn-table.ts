import { isolateHistory } from '@codemirror/commands'
import type { TransactionSpec } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { textChanges } from '@/vault/text/text-changes'
import { element, makeEditable } from '../live/elements'
import { focusCell, insertAtCaret, isCaretBehindBreak, keepingCaret } from './cell-caret'
import { fillTableCell, tableCellFromDom, textOfCell } from './cell-content'
import { setCell, type TableEdit } from './table-edits'
import { columnSides, editMarkdownTable, parseMarkdownTable } from './table-text'

/**
 * A table as the page shows it, and its way back into the text of the note. Each key in a cell
 * changes that text at once, as a key anywhere else does: nothing typed waits for being left.
 */

/** The source that each drawn table shows, and the markdown that each of its cells does. */
const sources = new WeakMap<HTMLElement, string>()
const cellTexts = new WeakMap<HTMLElement, string>()

export const tableOf = (node: Element) => node.closest<HTMLElement>('.cm-live-table-container')

/** The cell that holds the node; none for the buttons beside the table. */
export const cellOf = (node: EventTarget | null): HTMLElement | null =>
  node instanceof Element ? node.closest<HTMLElement>('.cm-live-table :is(td, th)') : null

export const cellAt = (table: HTMLElement, row: number, column: number) =>
  table.querySelector<HTMLElement>(`[data-cell-id="r${row}c${column}"]`)

export const cellsOf = (table: HTMLElement) => [
  ...table.querySelectorAll<HTMLElement>('.cm-live-table :is(td, th)'),
]

/** Writing goes on at this place. Where its row or column has gone, at the nearest, or in the note's text. */
export function goOnAt(table: HTMLElement, row: number, column: number, view: EditorView): void {
  const cell =
    table.isConnected &&
    (cellAt(table, row, column) ?? cellAt(table, row - 1, column) ?? cellsOf(table).at(-1))
  if (cell) focusCell(cell, 'end')
  else view.focus()
}

export const placeOf = ({ dataset: { row, col } }: HTMLElement) => ({
  row: Number(row),
  column: Number(col),
})

/** Changes what is there already, cell by cell: one that is being typed into must not go. */
export function renderTable(table: HTMLElement, source: string, view: EditorView): void {
  sources.set(table, source)
  const matrix = parseMarkdownTable(source)
  const sides = columnSides(source)
  const body = table.querySelector('tbody') ?? addGrid(table, view)
  while (body.rows.length > matrix.length) body.deleteRow(-1)
  for (const [row, cells] of matrix.entries()) {
    const line = body.rows[row] ?? body.insertRow()
    while (line.cells.length > cells.length) line.deleteCell(-1)
    for (const [column, text] of cells.entries()) {
      const cell = line.cells[column] ?? addCell(line, row, column)
      cell.style.textAlign = sides[column] ?? ''
      if (shownIn(cell) === text) continue
      cellTexts.set(cell, text)
      keepingCaret(cell, () => fillTableCell(cell, text, view))
    }
  }
}

/** What a cell in use shows is known only to the cell. */
const shownIn = (cell: HTMLElement) =>
  cell.contains(document.activeElement) ? tableCellFromDom(cell) : cellTexts.get(cell)

function addGrid(table: HTMLElement, { state }: EditorView): HTMLTableSectionElement {
  const grid = element('table', 'cm-live-table')
  const scroller = element('div', 'cm-live-table-scroller')
  scroller.append(grid)
  table.append(
    scroller,
    addButton('cm-live-table-add-col', state.phrase('Insert column right')),
    addButton('cm-live-table-add-row', state.phrase('Insert row below')),
  )
  return grid.appendChild(document.createElement('tbody'))
}

function addButton(className: string, label: string): HTMLElement {
  const button = element('button', className, '+')
  button.ariaLabel = label
  return button
}

function addCell(line: HTMLTableRowElement, row: number, column: number): HTMLElement {
  const cell = line.appendChild(document.createElement(row === 0 ? 'th' : 'td'))
  cell.dataset.cellId = `r${row}c${column}`
  cell.dataset.row = String(row)
  cell.dataset.col = String(column)
  makeEditable(cell)
  return cell
}

/** Where the text of the table stands in the note now. */
export function rangeOf(table: HTMLElement, view: EditorView): { from: number; to: number } {
  const from = view.posAtDOM(table)
  return { from, to: from + (sources.get(table)?.length ?? 0) }
}

/** Only what differs is replaced, so that the note's other users see a small change. */
export function editTable(
  table: HTMLElement,
  view: EditorView,
  edit: TableEdit,
  step: Pick<TransactionSpec, 'annotations' | 'userEvent'> = { userEvent: 'input' },
): void {
  const source = sources.get(table) ?? ''
  const { from } = rangeOf(table, view)
  const edited = editMarkdownTable(source, edit)
  const changes = textChanges(source, edited).map((change) => ({
    from: from + change.from,
    to: from + change.to,
    insert: change.insert,
  }))
  if (changes.length > 0) view.dispatch({ changes, ...step })
}

/** The history adds such a change to the one before it, however long ago that was. */
export const JOINS_LAST_STEP = 'input.type.compose'

/** Cells whose newest change can still grow: undo takes back all that was typed in one go. */
const growing = new WeakSet<HTMLElement>()

export function commitCell(cell: HTMLElement, view: EditorView): void {
  const table = tableOf(cell)
  if (!table) return
  const text = tableCellFromDom(cell)
  if (text === cellTexts.get(cell)) return
  cellTexts.set(cell, text)
  const { row, column } = placeOf(cell)
  editTable(
    table,
    view,
    setCell(row, column, text),
    growing.has(cell)
      ? { userEvent: JOINS_LAST_STEP }
      : { userEvent: 'input.type', annotations: isolateHistory.of('before') },
  )
  growing.add(cell)
}

/** Takes the place of what is selected in the cell. */
export function insertInCell(cell: HTMLElement, text: string, view: EditorView): void {
  insertAtCaret(cell, text)
  // Only a drawn line break has a place for the caret behind it, wherever it stands. But that would close a
  // picture's markdown while it is being changed.
  const isInPicture = document.activeElement !== cell
  if (!isInPicture && (text.includes('\n') || isCaretBehindBreak(cell))) {
    keepingCaret(cell, () => fillTableCell(cell, textOfCell(cell), view))
  }
  commitCell(cell, view)
}

/** What is typed into the cell from here on can be taken back by itself. */
export const endStep = (cell: HTMLElement) => growing.delete(cell)

/** Links and pictures that were typed are drawn when the cell has been left. */
export function leaveCell(cell: HTMLElement, view: EditorView): void {
  endStep(cell)
  if (cell.isConnected) fillTableCell(cell, cellTexts.get(cell) ?? '', view)
}
