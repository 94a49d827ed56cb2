import { type EditorState, type Extension, Facet, StateEffect, StateField } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import type { CalloutFold } from '@/vault/text/callouts'
import type { WikilinkOpenHandler } from '@/vault/text/wikilinks'

/** What the drawn pieces of a note ask of the screen around the editor, and what they share. */

const firstOf = <T>(values: readonly T[]): T | undefined => values[0]

export const wikilinkClickFacet = Facet.define<
  WikilinkOpenHandler,
  WikilinkOpenHandler | undefined
>({ combine: firstOf })

/** Finds where the web view can load a picture from; null when there is none. */
export type ImageResolver = (source: string) => Promise<string | null | undefined>

export const imageResolverFacet = Facet.define<ImageResolver, ImageResolver | undefined>({
  combine: firstOf,
})

/** Stores a picture; the answer is the markdown that shows it. */
export type ImageUploader = (image: File) => Promise<string | null>

export const imageUploaderFacet = Facet.define<ImageUploader, ImageUploader | undefined>({
  combine: firstOf,
})

export const vaultPathsFacet = Facet.define<readonly string[], readonly string[]>({
  combine: (values) => values.at(-1) ?? [],
})

/** The notes that a wikilink may mean: none, the one that it opens, or several of that name. */
export type LinkedNotes = (target: string) => readonly string[]

export const linkedNotesFacet = Facet.define<LinkedNotes, LinkedNotes>({
  combine: (values) => values.at(-1) ?? (() => []),
})

export type NoteReader = (path: string) => Promise<string>

export const noteReaderFacet = Facet.define<NoteReader, NoteReader | undefined>({
  combine: firstOf,
})

/** Whether the cursor is in the note's own text. In a table cell it isn't. */
const editorFocusChanged = StateEffect.define<boolean>()

export const editorFocusField = StateField.define<boolean>({
  create: () => false,
  update: (hasFocus, { effects }) =>
    effects.findLast((effect) => effect.is(editorFocusChanged))?.value ?? hasFocus,
})

export const editorFocusTracker: Extension = [
  EditorView.focusChangeEffect.of((_, hasFocus) => editorFocusChanged.of(hasFocus)),
  // The editor drops that effect where two other changes follow the focus at once.
  EditorView.updateListener.of(({ view }) => {
    if (isFocusKnown(view)) return
    setTimeout(() => {
      if (!isFocusKnown(view)) view.dispatch({ effects: editorFocusChanged.of(view.hasFocus) })
    })
  }),
]

const isFocusKnown = ({ hasFocus, state }: EditorView) => state.field(editorFocusField) === hasFocus

/** What the cursor touches shows its source; without focus nothing does. */
export function selectionTouches(
  { selection }: EditorState,
  from: number,
  to: number,
  hasFocus: boolean,
): boolean {
  return hasFocus && selection.ranges.some((range) => range.from <= to && range.to >= from)
}

/** By the place where the callout begins. */
type CalloutFolds = ReadonlyMap<number, boolean>

export const toggleCalloutFold = StateEffect.define<{ from: number; collapsed: boolean }>({
  map: ({ from, collapsed }, changes) => ({ from: changes.mapPos(from, 1), collapsed }),
})

export const calloutFoldField = StateField.define<CalloutFolds>({
  create: () => new Map(),
  update(folds, { changes, docChanged, effects }) {
    let next = folds
    if (docChanged && folds.size > 0) {
      next = new Map([...folds].map(([from, collapsed]) => [changes.mapPos(from, 1), collapsed]))
    }
    for (const effect of effects) {
      if (effect.is(toggleCalloutFold)) {
        next = new Map(next).set(effect.value.from, effect.value.collapsed)
      }
    }
    return next
  },
})

export const calloutCollapsed = (state: EditorState, from: number, fold: CalloutFold): boolean =>
  fold !== '' && (state.field(calloutFoldField).get(from) ?? fold === '-')
