import { EditorView, ViewPlugin } from '@codemirror/view'

/** The keyboard may cover the very line that it was opened for. */
export const caretInSight = ViewPlugin.define((view) => {
  let height = 0
  const observer = new ResizeObserver(() => {
    const { clientHeight } = view.scrollDOM
    if (clientHeight < height) showCaret(view)
    height = clientHeight
  })
  observer.observe(view.scrollDOM)
  return { destroy: () => observer.disconnect() }
})

function showCaret(view: EditorView): void {
  const focused = document.activeElement
  if (focused === view.contentDOM) {
    const { head } = view.state.selection.main
    view.dispatch({ effects: EditorView.scrollIntoView(head) })
  } else if (view.contentDOM.contains(focused)) {
    focused?.scrollIntoView({ block: 'nearest' })
  }
}
