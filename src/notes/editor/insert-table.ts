import type { EditorView } from '@codemirror/view'

const TABLE = `
| Column 1 | Column 2 |
| -------- | -------- |
|          |          |
`

/** Any part of the app may ask for a table where the cursor is. Returns the way to stop listening. */
export function insertTableOnRequest(view: EditorView): () => void {
  const insert = () => {
    const { head } = view.state.selection.main
    view.dispatch({
      changes: { from: head, insert: TABLE },
      selection: { anchor: head + TABLE.length },
      userEvent: 'input',
    })
    view.focus()
  }
  document.addEventListener('orbel:insert-table', insert)
  return () => document.removeEventListener('orbel:insert-table', insert)
}
