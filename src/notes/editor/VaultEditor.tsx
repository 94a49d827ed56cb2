import { type Ref, useImperativeHandle, useRef, useState } from 'react'
import { findHeadingOffset } from '@/vault/text/note-headings'
import type { WikilinkOpenHandler } from '@/vault/text/wikilinks'

export interface VaultEditorHandle {
  deleteRange(from: number, to: number): void
  /**
   * Shows another text and keeps the reader's place. Not reported as a change. False, and nothing
   * is done, while the user is in the middle of a word.
   */
  replaceDocument(text: string): boolean
  /** False when the note has no such heading. */
  scrollToHeading(heading: string): boolean
  /** Ends what is being typed into a table cell: before the text is saved, or the editor goes. */
  commitOpenCell(): void
}

interface VaultEditorProps {
  ref?: Ref<VaultEditorHandle>
  /** Another text than before takes the place of the editor's, as `replaceDocument` does. */
  content: string
  /** Source shows plain markdown, live draws it in place. */
  mode: 'live' | 'source'
  /** The paths of all notes, to complete links. */
  vaultFiles: readonly string[]
  /** The notes that a wikilink may mean: none, the one that it opens, or several of that name. */
  linkedNotes: (target: string) => readonly string[]
  /** Called with the whole text after each change that the user makes; its lines end in "\n". */
  onChange: (text: string) => void
  onWikilinkClick: WikilinkOpenHandler
  /** Stores a picture; the answer is the markdown that shows it. */
  onPasteImage?: (image: File) => Promise<string | null>
  /** Finds where the web view can load a picture of the note from. */
  imageResolver?: (source: string) => Promise<string | null | undefined>
}

export function VaultEditor({ ref, content, onChange }: VaultEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const [shown, setShown] = useState({ content, text: content })
  if (shown.content !== content) setShown({ content, text: content })

  const show = (text: string) => setShown({ content, text })
  const change = (text: string) => {
    show(text)
    onChange(text)
  }
  useImperativeHandle(ref, () => ({
    deleteRange: (from, to) => change(shown.text.slice(0, from) + shown.text.slice(to)),
    replaceDocument(text) {
      show(text)
      return true
    },
    scrollToHeading(heading) {
      const offset = findHeadingOffset(shown.text, heading)
      if (offset === null) return false
      field.current?.setSelectionRange(offset, offset)
      field.current?.focus()
      return true
    },
    commitOpenCell() {},
  }))

  return (
    <div className="vault-editor-container" style={{ height: '100%' }}>
      <textarea
        ref={field}
        style={{ width: '100%', height: '100%' }}
        placeholder="Start writing…"
        value={shown.text}
        onChange={(event) => change(event.target.value)}
      />
    </div>
  )
}
