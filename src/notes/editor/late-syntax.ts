import { ensureSyntaxTree, forceParsing } from '@codemirror/language'
import type { EditorState } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'

/**
 * On a slow phone the editor has not always read the note as far as the last key. What some keys do
 * depends on what the text there is, so they wait for that.
 */
const PATIENCE_MS = 500

/** Null if even that took too long. */
export const syntaxUpTo = (state: EditorState, place: number) =>
  ensureSyntaxTree(state, place, PATIENCE_MS)

/**
 * For the editor's own commands, which go by what has been read: the line of the cursor, and the
 * items below it, whose numbers may change.
 */
export const readAroundCursor = (view: EditorView) =>
  forceParsing(view, Math.max(view.state.selection.main.head, view.viewport.to), PATIENCE_MS)
