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
export function insertAtCaret(cell: HTMLElement, content: Node): void {
  const range = caretIn(cell)
  if (!range) {
    cell.prepend(content)
    return
  }
  range.deleteContents()
  range.insertNode(content)
  range.collapse(false)
  moveCaret(range)
}

/** The text on one side of the caret, without the labels of pictures; null when some is selected. */
function textBeside(cell: HTMLElement, side: 'before' | 'after'): string | null {
  const caret = caretIn(cell)
  if (!caret?.collapsed) return null
  const range = document.createRange()
  range.selectNodeContents(cell)
  if (side === 'before') range.setEnd(caret.startContainer, caret.startOffset)
  else range.setStart(caret.startContainer, caret.startOffset)
  const part = range.cloneContents()
  for (const image of part.querySelectorAll('.cm-table-image-wrapper')) image.replaceWith('\ufffc')
  part.querySelector('.cm-table-trailing-br')?.remove()
  for (const lineBreak of part.querySelectorAll('br')) lineBreak.replaceWith('\n')
  return part.textContent
}

export const isCaretAtEdge = (cell: HTMLElement, side: 'before' | 'after') =>
  textBeside(cell, side) === ''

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

/** A cell in use gets other content; the caret stands behind as many letters as before. */
export function keepingCaret(cell: HTMLElement, change: () => void): void {
  let left = textBeside(cell, 'before')?.length
  change()
  if (left === undefined || !cell.contains(document.activeElement)) return
  const range = document.createRange()
  range.selectNodeContents(cell)
  range.collapse(true)
  for (const piece of cell.childNodes) {
    if (left === 0 || piece === cell.lastChild) break
    const isText = piece instanceof Text
    // Within a link or a picture nothing can be typed.
    if (isText) range.setStart(piece, Math.min(left, piece.length))
    else range.setStartAfter(piece)
    const length = isText || piece instanceof HTMLAnchorElement ? piece.textContent?.length : 1
    left -= Math.min(left, length ?? 0)
  }
  moveCaret(range)
}
