import { redo, undo } from '@codemirror/commands'
import type { EditorView } from '@codemirror/view'
import { wikilinkTarget } from '@/vault/text/wikilinks'
import { changesToNote } from '../editor/note-text'
import { pastedImage, refuseImage, uploadImage } from '../live/images/image-paste'
import { imageUploaderFacet, wikilinkClickFacet } from '../live/live-state'
import { announceContextMenu } from '../live/widget-events'
import { awaitRestingFinger } from '../long-press'
import { selectedText } from './cell-caret'
import { goToNextRow, handleCellKey, undoInCell, unmarkImages } from './cell-keys'
import { closeLinkPopup, offerLinks } from './cell-link-popup'
import {
  cellOf,
  cellsOf,
  commitCell,
  editTable,
  insertInCell,
  leaveCell,
  placeOf,
  rangeOf,
  tableOf,
} from './drawn-table'
import { insertColumn, insertRow } from './table-edits'
import { openTableMenu } from './table-menu'

const COMPOSING = 'is-composing'

/** The editor itself doesn't know of words that are composed in cells. */
export const isComposingInCell = ({ contentDOM }: EditorView) =>
  contentDOM.querySelector(`.${COMPOSING}`) !== null

/** Another text would take the cell in use away, or put another one in its place. */
export function disturbsCell(view: EditorView, text: string): boolean {
  const cell = view.contentDOM.contains(document.activeElement) && cellOf(document.activeElement)
  const table = cell && tableOf(cell)
  if (!table) return false
  const { from, to } = rangeOf(table, view)
  return changesToNote(view.state, text).some((change) => change.from <= to && change.to >= from)
}

/** Everything that the user does to a drawn table comes in here. */
export function listenToTable(table: HTMLElement, view: EditorView): void {
  const onCell = <T extends keyof HTMLElementEventMap>(
    type: T,
    handle: (event: HTMLElementEventMap[T], cell: HTMLElement) => void,
  ) =>
    table.addEventListener(type, (event) => {
      const cell = cellOf(event.target)
      if (cell) handle(event, cell)
    })

  onCell('keydown', (event, cell) => handleCellKey(event, cell, view))
  onCell('input', (_, cell) => {
    commitCell(cell, view)
    offerLinks(cell, view)
  })
  onCell('focusout', (_, cell) => {
    // The editor may be at work: it takes a cell away whose row has gone.
    setTimeout(() => {
      if (cell.contains(document.activeElement)) return
      closeLinkPopup()
      leaveCell(cell, view)
    })
  })
  onCell('beforeinput', (event, cell) => {
    const command = { historyUndo: undo, historyRedo: redo }[event.inputType]
    if (command) undoInCell(cell, view, command)
    else if (event.inputType === 'insertParagraph') goToNextRow(cell, view)
    else return
    event.preventDefault()
  })
  onCell('compositionstart', (_, cell) => cell.classList.add(COMPOSING))
  onCell('compositionend', (_, cell) => cell.classList.remove(COMPOSING))

  onCell('mousedown', (event) => {
    unmarkImages(table)
    const { target } = event
    if (!(target instanceof Element)) return
    target.closest('.cm-table-image-wrapper')?.classList.add('cm-image-selected')
    // A link opens; the caret goes there only from beside it.
    if (event.button < 2 && linkOf(target)) event.preventDefault()
  })
  onCell('click', (event) => openLink(event, view))
  onCell('auxclick', (event) => openLink(event, view))
  onCell('contextmenu', (event, cell) => requestMenu(event, cell, view))
  onCell('pointerdown', (event, cell) => {
    if (cell.contains(document.activeElement)) return
    awaitRestingFinger(event, () => openTableMenu(event.clientX, event.clientY, cell, view))
  })
  onCell('copy', copy)
  onCell('cut', (event, cell) => {
    if (copy(event, cell)) insertInCell(cell, '', view)
  })
  onCell('paste', (event, cell) => paste(event, cell, view))
  listenToButtons(table, view)
}

const linkOf = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('a') : null

/** Another address, such as that of a script, could come with a note from elsewhere. */
const OPENS = /^(https?:\/\/|mailto:)/i

function openLink(event: MouseEvent, view: EditorView): void {
  const link = linkOf(event.target)
  const address = link?.dataset.target
  if (!link || !address || event.button > 1) return
  event.preventDefault()
  if (link.classList.contains('cm-live-table-wikilink')) {
    const isBeside = event.button === 1 || event.metaKey || event.ctrlKey
    const target = wikilinkTarget(address)
    view.state.facet(wikilinkClickFacet)?.(target, { mode: isBeside ? 'new' : 'replace' })
  } else if (event.button === 0 && OPENS.test(address)) {
    window.open(address, '_blank', 'noopener')
  }
}

function requestMenu(event: MouseEvent, cell: HTMLElement, view: EditorView): void {
  const { target } = event
  if (!(target instanceof Element)) return
  const image = target.closest<HTMLElement>('.cm-table-image-wrapper')
  const link = linkOf(target)
  if (image) {
    event.preventDefault()
    announceContextMenu('vault-image-contextmenu', event, { src: image.dataset.src })
  } else if (link?.classList.contains('cm-live-table-wikilink')) {
    event.preventDefault()
    const wikilink = wikilinkTarget(link.dataset.target ?? '')
    announceContextMenu('vault-wikilink-contextmenu', event, { target: wikilink })
  } else if (!isTouch(event) || !cell.contains(document.activeElement)) {
    event.preventDefault()
    openTableMenu(event.clientX, event.clientY, cell, view)
  }
}

/** A finger that rests on a cell in use selects a word there. */
const isTouch = (event: MouseEvent) =>
  event instanceof PointerEvent && event.pointerType === 'touch'

/** The browser would take the words of a link without the link. False when nothing is selected. */
function copy(event: ClipboardEvent, cell: HTMLElement): boolean {
  const text = selectedText(cell)
  if (!text) return false
  event.clipboardData?.setData('text/plain', text)
  event.preventDefault()
  return true
}

/** Only text comes in. A picture alone is stored, and its markdown takes its place. */
function paste(event: ClipboardEvent, cell: HTMLElement, view: EditorView): void {
  event.preventDefault()
  const upload = view.state.facet(imageUploaderFacet)
  const image = pastedImage(event.clipboardData)
  const insert = (text: string) => insertInCell(cell, text, view)
  if (!image) insert(event.clipboardData?.getData('text/plain').replace(/\r\n?/g, '\n') ?? '')
  else if (!upload) refuseImage(view)
  else if (image.file) {
    insert(CELL_PLACEHOLDER)
    void uploadImage(view, image.file, upload, CELL_PLACEHOLDER)
  }
}

const CELL_PLACEHOLDER = '![[Uploading image...]]'

function listenToButtons(table: HTMLElement, view: EditorView): void {
  const buttonOf = ({ target }: Event) => (target instanceof HTMLButtonElement ? target : null)
  // The cell in use keeps the caret.
  table.addEventListener('mousedown', (event) => {
    if (buttonOf(event)) event.preventDefault()
  })
  table.addEventListener('click', (event) => {
    const last = cellsOf(table).at(-1)
    const button = buttonOf(event)
    if (!button || !last) return
    const { row } = placeOf(last)
    const isRow = button.className === 'cm-live-table-add-row'
    editTable(table, view, isRow ? insertRow(row + 1) : addColumn)
  })
}

const addColumn = (matrix: string[][]) => insertColumn(matrix[0]?.length ?? 0)(matrix)
