import { type EditorView, WidgetType } from '@codemirror/view'
import { cutText } from '@/foundation/values/cut-text'
import { decoded } from '@/foundation/values/decoded'
import { vaultBasename } from '@/vault/files/vault-paths'
import { parseFrontMatter } from '@/vault/text/front-matter'
import { normalizeHeadingText, parseNoteTarget } from '@/vault/text/note-headings'
import { element } from './elements'
import { noteReaderFacet } from './live-state'
import { opensWikilink } from './widget-events'

const PREVIEW_LINES = 5
const PREVIEW_LENGTH = 280

/** A card with the first lines of another note. */
export class NoteEmbedWidget extends WidgetType {
  constructor(
    private readonly display: string,
    private readonly target: string,
    private readonly notes: readonly string[],
  ) {
    super()
  }

  override eq({ display, target, notes }: NoteEmbedWidget): boolean {
    return (
      display === this.display &&
      target === this.target &&
      notes.join('\n') === this.notes.join('\n')
    )
  }

  override toDOM(view: EditorView): HTMLElement {
    const { note, heading } = parseNoteTarget(this.target)
    const card = element('button', 'cm-note-embed')
    const title = element(
      'span',
      'cm-note-embed-title',
      this.display || vaultBasename(decoded(note)),
    )
    const say = (text: string) => {
      preview.textContent = view.state.phrase(text)
    }
    const preview = element('span', 'cm-note-embed-preview')
    say('Loading…')
    card.append(title)
    if (heading) card.append(element('span', 'cm-note-embed-heading', `#${heading}`))
    card.append(preview)
    opensWikilink(card, view, this.target)

    const [path, ...others] = this.notes
    if (path === undefined) {
      card.classList.add('is-unresolved')
      say('Note not found')
    } else if (others.length > 0) {
      say('Several notes have this name')
    } else {
      void view.state
        .facet(noteReaderFacet)?.(path)
        .then((text) => {
          const shown = previewOf(text, heading)
          if (!this.display && shown.title) title.textContent = shown.title
          preview.textContent = shown.text || view.state.phrase('(empty)')
        })
        .catch(() => say('Could not load note'))
        .finally(() => view.requestMeasure())
    }
    return card
  }

  override ignoreEvent(): boolean {
    return true
  }
}

const HEADING = /^#{1,6}\s+(\S.*)$/

/** The note's own title, and its first words or those below the heading. */
function previewOf(content: string, heading = ''): { title?: string; text: string } {
  const lines = parseFrontMatter(content).body.split(/\r?\n/)
  const title = lines.map((line) => /^#\s+(\S.*)$/.exec(line)?.[1]).find(Boolean)
  const wanted = normalizeHeadingText(heading)
  const start = lines.findIndex(
    (line) => wanted && normalizeHeadingText(HEADING.exec(line)?.[1] ?? '') === wanted,
  )
  const text = lines
    .slice(start + 1)
    .filter((line) => line.trim() && !/^#+\s/.test(line))
    .slice(0, PREVIEW_LINES)
    .join('\n')
  return { ...(title && { title: title.trim() }), text: cutText(text, PREVIEW_LENGTH) }
}
