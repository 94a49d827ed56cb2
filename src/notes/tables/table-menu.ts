import type { EditorView } from '@codemirror/view'
import { pushOverlayBackHandler } from '@/foundation/layout/back-handlers'
import { element } from '../live/elements'
import { editTable, goOnAt, placeOf, tableOf } from './drawn-table'
import { deleteColumn, deleteRow, deleteTable, insertColumn, insertRow } from './table-edits'
import './table-menu.css'

const MARGIN_PX = 8

let openMenu: { table: HTMLElement; close: () => void } | null = null

/** The table goes, and its menu with it. */
export function closeTableMenu(table: HTMLElement): void {
  if (openMenu?.table === table) openMenu.close()
}

/** What can be done with the row and the column of a cell, beside the place that was pressed. */
export function openTableMenu(x: number, y: number, cell: HTMLElement, view: EditorView): void {
  openMenu?.close()
  const table = tableOf(cell)
  // A finger may have begun to rest on a table that is gone by now.
  if (!table?.isConnected) return
  const { row, column } = placeOf(cell)
  /** Each with the cell to go on with. */
  const entries = [
    ['Insert row above', insertRow(row), row, column],
    ['Insert row below', insertRow(row + 1), row + 1, column],
    ['Insert column left', insertColumn(column), row, column],
    ['Insert column right', insertColumn(column + 1), row, column + 1],
    ['Delete row', deleteRow(row), row, column],
    ['Delete column', deleteColumn(column), row, column],
    ['Delete table', deleteTable, 0, 0],
  ] as const

  const menu = element('div', 'cm-live-table-menu m-menu')
  menu.role = 'menu'
  menu.addEventListener('mousedown', (event) => event.preventDefault())
  const closed = new AbortController()
  const close = () => closed.abort()
  openMenu = { table, close }
  for (const [label, edit, nextRow, nextColumn] of entries) {
    const item = element(
      'button',
      `m-menu-item ${edit === deleteTable ? 'is-danger' : ''}`,
      view.state.phrase(label),
    )
    item.role = 'menuitem'
    item.addEventListener('click', () => {
      close()
      editTable(table, view, edit)
      goOnAt(table, nextRow, nextColumn, view)
    })
    menu.append(item)
  }
  document.body.append(menu)
  const { width, height } = menu.getBoundingClientRect()
  menu.style.left = `${Math.max(MARGIN_PX, Math.min(x, window.innerWidth - width - MARGIN_PX))}px`
  menu.style.top = `${Math.max(MARGIN_PX, Math.min(y, window.innerHeight - height - MARGIN_PX))}px`

  const stopWatchingBack = pushOverlayBackHandler(() => {
    close()
    return true
  })
  closed.signal.addEventListener('abort', () => {
    openMenu = null
    menu.remove()
    stopWatchingBack()
  })
  const whileOpen = { capture: true, signal: closed.signal }
  // The press that has opened the menu is still going on.
  setTimeout(() => {
    if (closed.signal.aborted) return
    const onPress = ({ target }: Event) => {
      if (!(target instanceof Node && menu.contains(target))) close()
    }
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      close()
      // A cell in use stays so.
      if (!view.dom.contains(document.activeElement)) view.focus()
    }
    document.addEventListener('mousedown', onPress, whileOpen)
    document.addEventListener('keydown', onKey, whileOpen)
  })
}
