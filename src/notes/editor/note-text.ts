import {
  Annotation,
  type EditorState,
  StateEffect,
  StateField,
  type Text,
  Transaction,
  type TransactionSpec,
} from '@codemirror/state'
import { textChanges } from '@/vault/text/text-changes'

/** Marks a change that the user has not written, so that the screen around need not be told of it. */
export const hostChange = Annotation.define<boolean>()

type Edge = 'above' | 'below'

/** A list directly above a table would take it in. */
const CURSOR_LINES = { above: '\n\n', below: '\n' }

const cursorLineAdded = StateEffect.define<Edge>()

/**
 * The edges of the note where a drawn table leaves the cursor no place, so that the editor has an
 * empty line there. The note itself gets it only with what is written in it.
 */
export const cursorLinesField = StateField.define<ReadonlySet<Edge>>({
  create: () => new Set(),
  update(edges, { effects }) {
    const added = effects.find((effect) => effect.is(cursorLineAdded))
    return added ? new Set([...edges, added.value]) : edges
  },
})

export function cursorLineAt(edge: Edge, { doc }: EditorState): TransactionSpec {
  const from = edge === 'above' ? 0 : doc.length
  return {
    changes: { from, insert: CURSOR_LINES[edge] },
    selection: { anchor: edge === 'above' ? 0 : from + 1 },
    effects: cursorLineAdded.of(edge),
    annotations: [hostChange.of(true), Transaction.addToHistory.of(false)],
  }
}

/** Where the note stands among what the editor holds. */
function noteRange(state: EditorState): { from: number; to: number } {
  const { doc } = state
  const edges = state.field(cursorLinesField)
  const { above, below } = CURSOR_LINES
  const from = edges.has('above') && doc.sliceString(0, above.length) === above ? above.length : 0
  const end = doc.length - below.length
  const isFollowed = edges.has('below') && end >= from && doc.sliceString(end) === below
  return { from, to: isFollowed ? end : doc.length }
}

export function noteText(state: EditorState): Text {
  const { from, to } = noteRange(state)
  return to - from === state.doc.length ? state.doc : state.doc.slice(from, to)
}

/** What the editor has to change for the note to have this text. */
export function changesToNote(state: EditorState, text: string) {
  const shown = noteText(state).toString()
  // Nearly always: to compare the lines of a long note takes a while.
  if (shown === text) return []
  const { from: start } = noteRange(state)
  return textChanges(shown, text).map(({ from, to, insert }) => ({
    from: start + from,
    to: start + to,
    insert,
  }))
}
