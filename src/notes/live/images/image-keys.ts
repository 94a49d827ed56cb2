import { type Extension, Prec, StateEffect, StateField } from '@codemirror/state'
import { Decoration, EditorView, keymap } from '@codemirror/view'
import { selectAllWithinField } from '../select-all'
import { imageMarkdownAt } from './image-markdown'

interface TextRange {
  from: number
  to: number
}

const markImagePendingDelete = StateEffect.define<TextRange>()

/** The picture that the next Backspace deletes. Whatever else the user does takes that back. */
const pendingImageDeleteField = StateField.define<TextRange | null>({
  create: () => null,
  update(pending, { docChanged, selection, effects }) {
    const marked = effects.find((effect) => effect.is(markImagePendingDelete))
    if (marked) return marked.value
    return docChanged || selection ? null : pending
  },
  provide: (field) =>
    EditorView.decorations.from(field, (pending) =>
      pending ? Decoration.set(pendingMark.range(pending.from, pending.to)) : Decoration.none,
    ),
})

const pendingMark = Decoration.mark({ class: 'cm-image-pending-delete', inclusive: true })

/** Backspace behind a picture first marks it, then deletes it. */
function deleteImageBackward(view: EditorView): boolean {
  const { state } = view
  const { main } = state.selection
  const pending = state.field(pendingImageDeleteField)
  const isWhole = ({ from, to }: TextRange) => main.from === from && main.to === to
  if (pending && (isWhole(pending) || main.head === pending.to)) {
    view.dispatch({ changes: pending, userEvent: 'delete.backward' })
    return true
  }
  const image = imageMarkdownAt(state, main.head)
  if (!image || !(main.empty ? image.to === main.head : isWhole(image))) return false
  const { from, to } = image
  view.dispatch({
    selection: { anchor: from, head: to },
    effects: markImagePendingDelete.of({ from, to }),
  })
  return true
}

export const imagePreviewInteractions: Extension = [
  pendingImageDeleteField,
  selectAllWithinField,
  Prec.highest(keymap.of([{ key: 'Backspace', run: deleteImageBackward }])),
]
