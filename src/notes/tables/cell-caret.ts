import { textOfCell } from './cell-content'

/** The caret within a table cell, which the editor knows nothing of. */

const caretIn = (cell: HTMLElement): Range | null => {
  const selection = document.getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return range && cell.contains(range.startContainer) ? range : null
}

function moveCaret(range: Range): void {
  const selection = document.getSelection()
  selection?.removeAllRanges()
  selection?.addRange(range)
}

export function focusCell(cell: HTMLElement, at: 'start' | 'end'): void {
  cell.focus()
  const range = document.createRange()
  range.selectNodeContents(cell)
  // Behind the break that keeps the last line open, the caret would stand on a line of its own.
  if (at === 'end' && cell.lastChild instanceof HTMLBRElement) range.setEndBefore(cell.lastChild)
  range.collapse(at === 'start')
  moveCaret(range)
  cell.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}

export function selectCell(cell: HTMLElement): void {
  const range = document.createRange()
  range.selectNodeContents(cell)
  moveCaret(range)
}

/** Takes the place of what is selected; the caret stands behind it. */
export function insertAtCaret(cell: HTMLElement, text: string): void {
  const range = caretIn(cell)
  if (!range) {
    cell.prepend(text)
    return
  }
  range.deleteContents()
  range.insertNode(document.createTextNode(text))
  range.collapse(false)
  moveCaret(range)
}

/** The markdown of what is selected in the cell. */
export const selectedText = (cell: HTMLElement): string => {
  const range = caretIn(cell)
  return range ? textOfCell(range.cloneContents()) : ''
}

/** The text on one side of the caret; null when some is selected. */
function textBeside(cell: HTMLElement, side: 'before' | 'after'): string | null {
  const caret = caretIn(cell)
  if (!caret?.collapsed) return null
  const range = document.createRange()
  range.selectNodeContents(cell)
  if (side === 'before') range.setEnd(caret.startContainer, caret.startOffset)
  else range.setStart(caret.startContainer, caret.startOffset)
  return textOfCell(range.cloneContents())
}

export const isCaretAtEdge = (cell: HTMLElement, side: 'before' | 'after') =>
  textBeside(cell, side) === ''

export const isCaretBehindBreak = (cell: HTMLElement): boolean =>
  textBeside(cell, 'before')?.endsWith('\n') ?? false

/** Whether the caret is in the first or last row of the cell, as its words are wrapped. */
export function isCaretInEdgeRow(cell: HTMLElement, side: 'before' | 'after'): boolean {
  const text = textBeside(cell, side)
  if (text === null || text.includes('\n')) return false
  const caret = caretIn(cell)?.getBoundingClientRect()
  if (!text || !caret?.height) return true
  const range = document.createRange()
  range.selectNodeContents(cell)
  const rows = [...range.getClientRects()]
  return side === 'before'
    ? caret.top < Math.min(...rows.map(({ top }) => top)) + caret.height / 2
    : caret.bottom > Math.max(...rows.map(({ bottom }) => bottom)) - caret.height / 2
}

/**
 * A cell in use gets other content. The caret stays in front of the same text, as where a letter is undone,
 * or else behind as much of it as before.
 */
export function keepingCaret(cell: HTMLElement, change: () => void): void {
  const before = textBeside(cell, 'before')
  const after = textBeside(cell, 'after')
  change()
  if (before === null || after === null || !cell.contains(document.activeElement)) return
  const text = textOfCell(cell)
  let left = text.endsWith(after) ? text.length - after.length : before.length
  const range = document.createRange()
  range.selectNodeContents(cell)
  range.collapse(true)
  for (const piece of cell.childNodes) {
    if (left <= 0 || piece === cell.lastChild) break
    if (piece instanceof Text) range.setStart(piece, Math.min(left, piece.length))
    else range.setStartAfter(piece)
    left -= textOfCell(piece).length
  }
  moveCaret(range)
}
