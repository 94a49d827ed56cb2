import type { EditorView } from '@codemirror/view'
import { toWikilinkTarget } from '@/vault/files/note-links'
import { element } from '../live/elements'
import { vaultPathsFacet } from '../live/live-state'
import { commitCell } from './drawn-table'

const MAX_LINKS = 10
const GAP_PX = 4

let popup: HTMLElement | null = null

/** False when there was none. */
export function closeLinkPopup(): boolean {
  const wasOpen = popup !== null
  popup?.remove()
  popup = null
  return wasOpen
}

/** Offers notes while a link is being typed, as the editor does outside of tables. */
export function offerLinks(cell: HTMLElement, view: EditorView): void {
  closeLinkPopup()
  const range = document.getSelection()?.getRangeAt(0)
  const text = range?.startContainer
  if (!range || !(text instanceof Text) || !cell.contains(text)) return
  const before = text.data.slice(0, range.startOffset)
  const start = before.lastIndexOf('[[')
  if (start < 0 || before.includes(']', start)) return
  const query = before.slice(start + 2).toLowerCase()
  const paths = view.state
    .facet(vaultPathsFacet)
    .filter((path) => path.toLowerCase().includes(query))
    .slice(0, MAX_LINKS)
  if (paths.length === 0) return

  const insert = (path: string) => {
    const link = `[[${toWikilinkTarget(path)}]]`
    text.replaceData(start, before.length - start, link)
    document.getSelection()?.collapse(text, start + link.length)
    closeLinkPopup()
    commitCell(cell, view)
  }
  popup = listOf(paths, insert)
  // Within the editor it has the look of the editor's own completions.
  view.dom.append(popup)
  placeBelow(popup, range.getBoundingClientRect())
}

function listOf(paths: readonly string[], onChoose: (path: string) => void): HTMLElement {
  const list = element('ul', 'cm-completionList')
  list.role = 'listbox'
  for (const path of paths) {
    const item = element('li', '')
    item.role = 'option'
    item.append(element('span', 'cm-completionLabel', path))
    // The cell keeps the caret, and the phone its keyboard.
    item.addEventListener('mousedown', (event) => {
      event.preventDefault()
      onChoose(path)
    })
    list.append(item)
  }
  const box = element('div', 'cm-tooltip cm-tooltip-autocomplete cm-cell-links')
  box.append(list)
  return box
}

function placeBelow(box: HTMLElement, caret: DOMRect): void {
  const { width, height } = box.getBoundingClientRect()
  const area = window.visualViewport
  const [right, bottom] = [
    area ? area.offsetLeft + area.width : window.innerWidth,
    area ? area.offsetTop + area.height : window.innerHeight,
  ]
  const below = caret.bottom + GAP_PX
  const top = below + height > bottom ? Math.max(0, caret.top - GAP_PX - height) : below
  box.style.left = `${Math.max(0, Math.min(caret.left, right - width))}px`
  box.style.top = `${top}px`
}
