import { syntaxTree } from '@codemirror/language'
import { type EditorState, type Range, StateField } from '@codemirror/state'
import { Decoration, type DecorationSet, EditorView } from '@codemirror/view'
import type { Tree } from '@lezer/common'
import { editorFocusField } from '../live/live-state'
import { LiveTableWidget } from './live-table-widget'

export interface TableRange {
  from: number
  to: number
}

/** A larger one would hold up the screen; its source is quick. */
const MAX_CELLS = 2000

/** One widget for each table of the note that is drawn. */
export const liveTableField = StateField.define<DecorationSet>({
  create: (state) => buildLiveTableDecorations(state),
  update(tables, { changes, docChanged, selection, startState, state }) {
    const isStale =
      docChanged ||
      selection ||
      startState.field(editorFocusField) !== state.field(editorFocusField) ||
      // The editor reads a long note bit by bit.
      syntaxTree(startState) !== syntaxTree(state)
    return isStale ? buildLiveTableDecorations(state, tables.map(changes)) : tables
  },
  provide: (field) => EditorView.decorations.from(field),
})

/** `before` are the tables that were drawn: those still there stay who they are. */
function buildLiveTableDecorations(
  state: EditorState,
  before: DecorationSet = Decoration.none,
): DecorationSet {
  const drawn: Range<Decoration>[] = []
  for (const table of tablesOf(state, before)) {
    const known = tableWithin(before, table.from, table.to)
    const end = state.field(editorFocusField)
      ? endBesideCursor(state, table, known !== null)
      : table.to
    const text = state.sliceDoc(table.from, end)
    if (!text || (text.match(/\|/g)?.length ?? 0) > MAX_CELLS) continue
    const widget = new LiveTableWidget(known?.id ?? nextId++, text)
    drawn.push(Decoration.replace({ widget, block: true }).range(table.from, end))
  }
  return Decoration.set(drawn)
}

let nextId = 1

/**
 * Tables within quotes and lists are left out: their marks would become cells. What the editor has
 * not read again yet is taken as it was.
 */
function* tablesOf(state: EditorState, before: DecorationSet): Generator<TableRange> {
  const tree = syntaxTree(state)
  for (const { from, to } of tableNodes(tree)) {
    yield { from: state.doc.lineAt(from).from, to: state.doc.lineAt(to).to }
  }
  if (tree.length >= state.doc.length) return
  for (const cursor = before.iter(tree.length); cursor.value; cursor.next()) {
    if (cursor.from < tree.length) continue
    const table = TABLE.exec(state.sliceDoc(cursor.from, cursor.to))
    if (!table) continue
    const from = cursor.from + table.index
    yield { from, to: from + table[0].length }
  }
}

/** Each key asks for them, and a cursor would take ten times as long to pass all blocks of a long note. */
function* tableNodes(tree: Tree, start = 0): Generator<TableRange> {
  for (let index = 0; index < tree.children.length; index++) {
    const child = tree.children[index]
    if (!child || !('children' in child)) continue
    const from = start + (tree.positions[index] ?? 0)
    // The blocks of a long note stand in groups without a name.
    if (child.type.isAnonymous) yield* tableNodes(child, from)
    else if (child.type.name === 'Table') yield { from, to: from + child.length }
  }
}

/**
 * A key in a cell changes the text, but never the dashes below the head. Beside the table there may be
 * new lines, such as the cursor's.
 */
const TABLE = /^.*\n[ \t|:]*-[ \t|:-]*$(?:\n[ \t]*\S.*)*/m

const widgetOf = ({ spec }: Decoration): LiveTableWidget | null =>
  spec.widget instanceof LiveTableWidget ? spec.widget : null

function tableWithin(tables: DecorationSet, from: number, to: number): LiveTableWidget | null {
  let found: LiveTableWidget | null = null
  tables.between(from, to, (_from, _to, value) => {
    found = widgetOf(value)
    return false
  })
  return found
}

/**
 * Up to where the table can be drawn: not at all while the cursor is in it, for then it is being
 * typed; the next row may be about to begin. Text directly below a drawn table isn't meant as a row.
 */
function endBesideCursor(
  { selection: { main }, doc }: EditorState,
  { from, to }: TableRange,
  isDrawn: boolean,
): number {
  const end = isDrawn ? to : to + 1
  if (main.from < from || main.to > end) return to
  if (!main.empty) return isDrawn ? to : from
  const line = doc.lineAt(main.head)
  const isBelowRows = line.number > doc.lineAt(from).number + 1 && !line.text.includes('|')
  return isDrawn && isBelowRows ? line.from - 1 : from
}

/** The drawn table that holds the place, its ends included. */
export function tableRangeAt(state: EditorState, place: number): TableRange | null {
  let range: TableRange | null = null
  state.field(liveTableField).between(place, place, (from, to) => {
    range = { from, to }
    return false
  })
  return range
}

/** The drawn table whose last line is above the place, or whose first line is below it. */
export function tableAdjacentTo(
  state: EditorState,
  place: number,
  side: 'before' | 'after',
): TableRange | null {
  const table = tableRangeAt(state, side === 'before' ? place - 1 : place + 1)
  const isAdjacent = side === 'before' ? table?.to === place - 1 : table?.from === place + 1
  return isAdjacent ? table : null
}

/** The element that shows the table; none while it is out of sight. */
export const drawnTableAt = (view: EditorView, from: number): HTMLElement | null =>
  [...view.contentDOM.querySelectorAll<HTMLElement>('.cm-live-table-container')].find(
    (table) => view.posAtDOM(table) === from,
  ) ?? null
