import { EditorView } from '@codemirror/view'
import { type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { findHeadingOffset } from '@/vault/text/note-headings'
import { disturbsCell, isComposingInCell } from '../tables/table-events'
import { createEditor, type EditorHost, type EditorMode, showMode } from './editor-setup'
import { findPlace, type ReadingPlace } from './reading-place'
import { replaceEditorText } from './replace-text'

export interface VaultEditorHandle {
  deleteRange(from: number, to: number): void
  /**
   * Shows another text and keeps the reader's place. Not reported as a change. False, and nothing
   * is done, while the user is in the middle of a word, or in a cell of a table that would change.
   */
  replaceDocument(text: string): boolean
  /** False when the note has no such heading. */
  scrollToHeading(heading: string): boolean
  place(): ReadingPlace | null
  showPlace(place: ReadingPlace): void
}

interface VaultEditorProps extends EditorHost {
  ref?: Ref<VaultEditorHandle>
  /** Another text than before takes the place of the editor's, as `replaceDocument` does. */
  content: string
  mode: EditorMode
  /** Puts the cursor behind the last word as soon as the editor is there. */
  startsAtEnd?: boolean
}

export function VaultEditor({
  ref,
  content,
  mode,
  startsAtEnd = false,
  ...host
}: VaultEditorProps) {
  const client = useClient()
  const readNote = async (path: string) => (await client.vaultRead(path)).content
  const latestHost = useLatest({ ...host, readNote })
  const container = useRef<HTMLDivElement>(null)
  const editor = useRef<EditorView>(null)

  const beginning = useRef({ content, mode, startsAtEnd })
  useLayoutEffect(() => {
    if (!container.current) return
    const { content, mode, startsAtEnd } = beginning.current
    try {
      const { view, end } = createEditor(container.current, content, mode, latestHost)
      editor.current = view
      if (startsAtEnd) {
        view.focus()
        view.dispatch({ selection: { anchor: view.state.doc.length }, scrollIntoView: true })
      }
      return () => {
        editor.current = null
        end()
      }
    } catch (error) {
      console.error('[VaultEditor] Failed to create editor:', error)
    }
  }, [latestHost])

  const { vaultFiles, linkedNotes, imageResolver } = host
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is drawn depends on all of them
  useLayoutEffect(() => {
    if (editor.current) showMode(editor.current, mode, latestHost)
  }, [mode, vaultFiles, linkedNotes, imageResolver, latestHost])

  useLayoutEffect(() => {
    if (editor.current) replaceEditorText(editor.current, content)
  }, [content])

  useImperativeHandle(ref, () => ({
    deleteRange(from, to) {
      editor.current?.dispatch({ changes: { from, to } })
      editor.current?.focus()
    },
    replaceDocument(text) {
      if (!editor.current || isComposing(editor.current)) return false
      if (disturbsCell(editor.current, text)) return false
      replaceEditorText(editor.current, text)
      return true
    },
    scrollToHeading: (heading) => editor.current !== null && showHeading(editor.current, heading),
    place: () => editor.current && placeIn(editor.current),
    showPlace: (place) => editor.current && showPlace(editor.current, place),
  }))

  return <div ref={container} className="vault-editor-container" style={{ height: '100%' }} />
}

const isComposing = (view: EditorView) => view.composing || isComposingInCell(view)

const HEADING_MARGIN_PX = 48

/** Puts the cursor there as well. False when the note has no such heading. */
function showHeading(view: EditorView, heading: string): boolean {
  const place = findHeadingOffset(view.state.doc.toString(), heading)
  if (place === null) return false
  view.dispatch({
    selection: { anchor: place },
    effects: EditorView.scrollIntoView(place, { y: 'start', yMargin: HEADING_MARGIN_PX }),
  })
  view.focus()
  return true
}

function placeIn(view: EditorView): ReadingPlace {
  const { top, height } = view.scrollDOM.getBoundingClientRect()
  const blocks = view.viewportLineBlocks.map((block) => ({
    text: view.state.doc.lineAt(block.from).text,
    top: view.documentTop + block.top - top,
  }))
  const lines = blocks.filter((line) => line.top >= 0 && line.top < height)
  return { lines, share: view.scrollDOM.scrollTop / view.scrollDOM.scrollHeight }
}

function showPlace(view: EditorView, place: ReadingPlace): void {
  const { doc } = view.state
  const found = findPlace(place, [...doc.iterLines()])
  if (!found) return
  const { from } = doc.line(found.index + 1)
  const yMargin = found.line.top
  view.dispatch({ effects: EditorView.scrollIntoView(from, { y: 'start', yMargin }) })
}
