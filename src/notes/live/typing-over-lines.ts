import { EditorView } from '@codemirror/view'

/**
 * What is typed over several lines is put in by the editor. Browsers join the lines as text alone, which
 * costs the pictures and tables behind the selection; the editor makes up for that only on a fast device.
 */
export const typingOverLines = EditorView.domEventHandlers({
  beforeinput({ inputType, data }, view) {
    const { state } = view
    const { from, to } = state.selection.main
    if (inputType !== 'insertText' || !data || to <= state.doc.lineAt(from).to) return false
    const insert = () =>
      state.update(state.replaceSelection(data), { userEvent: 'input.type', scrollIntoView: true })
    const handlers = state.facet(EditorView.inputHandler)
    if (!handlers.some((handle) => handle(view, from, to, data, insert))) view.dispatch(insert())
    return true
  },
})
