import { EditorView } from '@codemirror/view'

/**
 * In the cell of a table, or at a picture, "Select all" means what is written there. Browsers take
 * the outermost text that can be edited, which is the whole note: the next key would replace it.
 */
export const selectAllWithinField = EditorView.domEventObservers({
  focusin({ relatedTarget: field }, view) {
    const selection = document.getSelection()
    if (!(field instanceof HTMLElement) || !view.contentDOM.contains(field)) return
    if (!selection?.containsNode(field)) return
    field.focus()
    selection.selectAllChildren(field)
  },
})
