import type { Extension } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { alertUser } from '@/foundation/ask'
import type { ImageUploader } from '../live-state'

const PLACEHOLDER = '![Uploading image...]()\n'

/** Takes over when a picture is pasted, and nothing but a picture: cells of a sheet come with one. */
export const imagePaste = (storeImage: () => ImageUploader | undefined): Extension =>
  EditorView.domEventHandlers({
    paste(event, view) {
      const image = pastedImage(event.clipboardData)
      if (!image) return false
      event.preventDefault()
      const store = storeImage()
      if (!store) refuseImage(view)
      else if (image.file) void insertImage(view, image.file, store)
      return true
    },
  })

/** The first picture of a clipboard that holds no text; its file may be missing. */
export function pastedImage(clipboard: DataTransfer | null): { file: File | null } | null {
  if (!clipboard || clipboard.getData('text/plain')) return null
  const item = [...clipboard.items].find(({ type }) => type.startsWith('image/'))
  return item ? { file: item.getAsFile() } : null
}

/** Else the user would look for it, or paste it again. */
export const refuseImage = (view: EditorView): void =>
  void alertUser(view.state.phrase('Pictures can’t be pasted into notes.'))

async function insertImage(view: EditorView, file: File, store: ImageUploader): Promise<void> {
  const { head } = view.state.selection.main
  view.dispatch({
    changes: { from: head, insert: PLACEHOLDER },
    selection: { anchor: head + PLACEHOLDER.length },
    userEvent: 'input.paste',
  })
  await uploadImage(view, file, store, PLACEHOLDER)
}

/** The picture takes the place of the text that has stood for it; nothing does when it fails. */
export async function uploadImage(
  view: EditorView,
  file: File,
  store: ImageUploader,
  placeholder: string,
): Promise<void> {
  const markdown = await store(file).catch(() => null)
  const from = view.state.doc.toString().indexOf(placeholder)
  if (from < 0 || !view.dom.isConnected) return
  const lineEnd = placeholder.endsWith('\n') ? '\n' : ''
  const insert = markdown ? markdown + lineEnd : ''
  view.dispatch({ changes: { from, to: from + placeholder.length, insert } })
}
