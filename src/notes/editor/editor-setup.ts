import {
  acceptCompletion,
  closeBrackets,
  closeBracketsKeymap,
  completionKeymap,
} from '@codemirror/autocomplete'
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands'
import { markdown } from '@codemirror/lang-markdown'
import { bracketMatching, codeFolding, foldGutter, foldKeymap } from '@codemirror/language'
import { search, searchKeymap } from '@codemirror/search'
import { Compartment, EditorState, type Extension, type Text } from '@codemirror/state'
import { dropCursor, EditorView, keymap, placeholder } from '@codemirror/view'
import { GFM } from '@lezer/markdown'
import { claimSidewaysSwipe } from '@/foundation/layout/sideways-swipe'
import { currentResolvedTheme, onResolvedThemeChange } from '@/foundation/theme/theme'
import type { WikilinkOpenHandler } from '@/vault/text/wikilinks'
import { imagePaste } from '../live/images/image-paste'
import { livePreviewExtensions } from '../live/live-preview'
import {
  editorFocusField,
  editorFocusTracker,
  type ImageResolver,
  type ImageUploader,
  imageUploaderFacet,
  type LinkedNotes,
  type NoteReader,
  noteReaderFacet,
  vaultPathsFacet,
} from '../live/live-state'
import { liveTableExtensions } from '../tables/live-tables'
import { caretInSight } from './caret-in-sight'
import { CHINESE_PHRASES } from './chinese-phrases'
import { darkStyle, editorTheme } from './editor-theme'
import { listsAndQuotes } from './lists-and-quotes'
import { cursorLinesField, hostChange, noteText } from './note-text'
import { syntaxInSight } from './syntax-in-sight'
import { wikilinkCompletion } from './wikilink-completion'

/** Live draws the markdown in place, source shows it as written; a plain text has none. */
export type EditorMode = 'live' | 'source' | 'plain'

/** What the editor asks of the screen around it, which may answer otherwise from one call to the next. */
export interface EditorHost {
  /** The paths of all notes, to complete links. */
  vaultFiles: readonly string[]
  /** The notes that a wikilink may mean: none, the one that it opens, or several of that name. */
  linkedNotes: LinkedNotes
  /**
   * Called with the whole text after each change that the user makes. To make a string of a long
   * one takes longer than the key itself, so whoever needs it does that; its lines end in "\n".
   */
  onChange: (text: Text) => void
  onWikilinkClick: WikilinkOpenHandler
  /** Stores a picture; the answer is the markdown that shows it. */
  onPasteImage?: ImageUploader
  /** Finds where the web view can load a picture of the note from. */
  imageResolver?: ImageResolver
}

interface LiveHost extends EditorHost {
  readNote: NoteReader
}

const writing: Extension = [
  EditorView.lineWrapping,
  history(),
  cursorLinesField,
  dropCursor(),
  closeBrackets(),
  bracketMatching(),
  codeFolding(),
  search({ top: true }),
  editorTheme,
  foldGutter({ openText: '▾', closedText: '▸' }),
  editorFocusField,
  editorFocusTracker,
  keymap.of([
    ...closeBracketsKeymap,
    ...defaultKeymap,
    ...searchKeymap,
    ...historyKeymap,
    ...foldKeymap,
    ...completionKeymap,
    { key: 'Tab', run: acceptCompletion },
    indentWithTab,
  ]),
  EditorView.scrollMargins.of(() => ({ bottom: 20 })),
  caretInSight,
  syntaxInSight,
  EditorView.domEventObservers({ touchstart: claimSidewaysSwipe }),
]

/**
 * Words for people: the phone's own corrections and capitals are left to it. But an iPhone that checks the
 * spelling also makes one dash of two, and quotes curly: no rule, table or code could be typed.
 */
const markdownWriting: Extension = [
  EditorView.contentAttributes.of(() => ({
    autocorrect: 'on',
    autocapitalize: 'sentences',
    spellcheck: String(!CSS.supports('-webkit-touch-callout', 'none')),
  })),
  markdown({
    // Dashes below a line end the front matter, or begin a list: rarely do they make it a heading.
    extensions: [GFM, { remove: ['SetextHeading'] }],
    completeHTMLTags: false,
    addKeymap: false,
  }),
  listsAndQuotes,
]

function speaking(language: string): Extension {
  const phrases = language.startsWith('zh') ? CHINESE_PHRASES : {}
  const say = (text: string) => phrases[text] ?? text
  return [
    EditorState.phrases.of(phrases),
    placeholder(say('Start writing…')),
    EditorView.contentAttributes.of({ 'aria-label': say('Text of the note') }),
  ]
}

const modePart = new Compartment()
const themePart = new Compartment()

const themeStyle = (theme = currentResolvedTheme()) => (theme === 'dark' ? darkStyle : [])

/** Always the newest, for extensions that were made earlier. */
type HostReference = { readonly current: LiveHost }

function modeExtensions(mode: EditorMode, host: HostReference): Extension {
  if (mode === 'plain') return []
  if (mode === 'source') return markdownWriting
  const { linkedNotes, imageResolver, onPasteImage, vaultFiles } = host.current
  const openWikilink: WikilinkOpenHandler = (target, options) =>
    host.current.onWikilinkClick(target, options)
  return [
    markdownWriting,
    livePreviewExtensions(openWikilink, imageResolver, linkedNotes),
    vaultPathsFacet.of(vaultFiles),
    onPasteImage ? imageUploaderFacet.of(onPasteImage) : [],
    liveTableExtensions,
    noteReaderFacet.of((path) => host.current.readNote(path)),
  ]
}

export function createEditor(
  parent: HTMLElement,
  text: string,
  mode: EditorMode,
  host: HostReference,
): { view: EditorView; end: () => void } {
  const view = new EditorView({
    parent,
    state: EditorState.create({
      doc: text,
      extensions: [
        writing,
        speaking(document.documentElement.lang),
        themePart.of(themeStyle()),
        EditorView.updateListener.of(({ docChanged, transactions, state }) => {
          const isTyped = transactions.some((it) => it.docChanged && !it.annotation(hostChange))
          if (docChanged && isTyped) host.current.onChange(noteText(state))
        }),
        wikilinkCompletion(() => host.current.vaultFiles),
        modePart.of(modeExtensions(mode, host)),
        imagePaste(() => host.current.onPasteImage),
      ],
    }),
  })
  passOnCompositionEnd(view.contentDOM)
  const stopInserting = insertTableOnRequest(view)
  const stopFollowing = onResolvedThemeChange((theme) =>
    view.dispatch({ effects: themePart.reconfigure(themeStyle(theme)) }),
  )
  return {
    view,
    end() {
      stopInserting()
      stopFollowing()
      view.destroy()
    },
  }
}

/**
 * In Chrome on Android nearly every word is composed, and the editor takes them from an edit context, which
 * alone hears when one is finished.
 */
function passOnCompositionEnd(text: HTMLElement & { editContext?: EventTarget | null }): void {
  text.editContext?.addEventListener('compositionend', () =>
    text.dispatchEvent(new CompositionEvent('compositionend')),
  )
}

/** Also for what the host answers otherwise than before. */
export const showMode = (view: EditorView, mode: EditorMode, host: HostReference) =>
  view.dispatch({ effects: modePart.reconfigure(modeExtensions(mode, host)) })

const TABLE = `
| Column 1 | Column 2 |
| -------- | -------- |
|          |          |
`

/** Any part of the app may ask for a table where the cursor is. Returns the way to stop listening. */
function insertTableOnRequest(view: EditorView): () => void {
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
