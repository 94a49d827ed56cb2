import {
  autocompletion,
  type Completion,
  type CompletionContext,
  type CompletionResult,
  pickedCompletion,
} from '@codemirror/autocomplete'
import { language } from '@codemirror/language'
import type { Extension } from '@codemirror/state'
import { type EditorView, tooltips } from '@codemirror/view'
import { toWikilinkTarget } from '@/vault/files/note-links'
import { vaultBasename } from '@/vault/files/vault-paths'
import { listHeadings } from '@/vault/text/note-headings'

/** Offers notes after "[[", and the headings of this one after "[[#". */
export function wikilinkCompletion(notePaths: () => readonly string[]): Extension {
  return [
    autocompletion({
      override: [(context) => completeWikilink(context, notePaths())],
      icons: false,
      tooltipClass: () => 'cm-wikilink-completion',
    }),
    tooltips({ tooltipSpace }),
  ]
}

const GAP_PX = 8

/** On iPhones the window goes on below the keyboard; the editor ends above it. */
function tooltipSpace({ scrollDOM }: EditorView) {
  const { top, left, right, bottom } = scrollDOM.getBoundingClientRect()
  return { top, left: left + GAP_PX, right: right - GAP_PX, bottom }
}

function completeWikilink(
  context: CompletionContext,
  notePaths: readonly string[],
): CompletionResult | null {
  const link = context.matchBefore(/\[\[[^\]]*/)
  // Brackets in a file of code or data are no links.
  if (!link || !context.state.facet(language)) return null
  const from = link.from + 2
  return link.text.startsWith('[[#')
    ? { from, options: headingOptions(context.state.doc.toString()), validFor: /^[^\]]*$/ }
    : { from, options: noteOptions(notePaths), validFor: /^(?!#)[^\]]*$/ }
}

const headingOptions = (text: string): Completion[] =>
  listHeadings(text).map(({ level, text: title }) => ({
    label: `#${title}`,
    detail: `H${level}`,
    type: 'keyword',
    apply: insertLink(`#${title}`),
  }))

function noteOptions(paths: readonly string[]): Completion[] {
  const byName = new Map<string, string[]>()
  for (const path of paths) {
    const name = withoutEnding(vaultBasename(path)) || path
    const named = byName.get(name)
    if (named) named.push(path)
    else byName.set(name, [path])
  }
  return [...byName].flatMap(([label, named]) =>
    named.map((path) => {
      const place = withoutEnding(path)
      const detail = named.length > 1 || path.includes('/') ? place : undefined
      // Of several notes of one name the link says which it means, and still shows the name.
      const target = toWikilinkTarget(place)
      const link = named.length > 1 ? `${target}|${label.replace(/[[\]|]/g, ' ')}` : target
      return { label, detail, type: 'text', apply: insertLink(link) }
    }),
  )
}

const withoutEnding = (path: string) => path.replace(/\.md$/i, '')

/** The brackets that close the link are there already when the editor has set them itself. */
const insertLink =
  (link: string) =>
  (view: EditorView, completion: Completion, from: number, to: number): void => {
    const isClosed = view.state.sliceDoc(to, to + 2) === ']]'
    const insert = `${link}]]`
    view.dispatch({
      changes: { from, to: isClosed ? to + 2 : to, insert },
      selection: { anchor: from + insert.length },
      userEvent: 'input.complete',
      annotations: pickedCompletion.of(completion),
    })
  }
