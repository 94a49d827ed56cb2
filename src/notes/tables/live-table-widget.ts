import { type EditorView, WidgetType } from '@codemirror/view'
import { element } from '../live/elements'
import { renderTable } from './drawn-table'
import { listenToTable } from './table-events'
import { closeTableMenu } from './table-menu'

const ROW_PX = 38

/** Takes the place of a table's source. */
export class LiveTableWidget extends WidgetType {
  constructor(
    /** Tells the table from others whatever its text is: it keeps its elements, and the caret in them. */
    readonly id: number,
    readonly text: string,
  ) {
    super()
  }

  override eq({ id, text }: LiveTableWidget): boolean {
    return id === this.id && text === this.text
  }

  override get estimatedHeight(): number {
    return ROW_PX * (this.text.split('\n').length - 1)
  }

  override toDOM(view: EditorView): HTMLElement {
    const table = element('div', 'cm-live-table-container')
    table.dataset.tableId = String(this.id)
    renderTable(table, this.text, view)
    listenToTable(table, view)
    return table
  }

  override updateDOM(table: HTMLElement, view: EditorView): boolean {
    if (table.dataset.tableId !== String(this.id)) return false
    renderTable(table, this.text, view)
    return true
  }

  override destroy(table: HTMLElement): void {
    closeTableMenu(table)
  }

  override ignoreEvent(): boolean {
    return true
  }
}
