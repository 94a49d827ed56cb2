import { HighlightStyle, syntaxHighlighting } from '@codemirror/language'
import type { Extension } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { tags } from '@lezer/highlight'

const SIDE_PX = 24
const GUTTER_PX = 16

/** The text begins where the page that shows the note begins, with the fold marks beside it. */
const editorStyle = EditorView.theme({
  '&': { height: '100%', fontSize: 'inherit' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': {
    boxSizing: 'border-box',
    paddingInline: 'max(0px, (100% - var(--m-readable-width) - 48px) / 2)',
    fontFamily: 'var(--m-font-mono)',
    lineHeight: '1.6',
    overscrollBehaviorY: 'contain',
  },
  '.cm-content': {
    minWidth: 0,
    padding: `12px ${SIDE_PX}px 30vh`,
    caretColor: 'var(--m-text-accent)',
  },
  '.cm-line': { minHeight: '1.6em', padding: 0, unicodeBidi: 'plaintext' },
  '.cm-placeholder': { color: 'var(--m-text-secondary)', fontStyle: 'italic' },

  '.cm-gutters': {
    width: `${GUTTER_PX}px`,
    marginInlineEnd: `${-GUTTER_PX}px`,
    border: 'none',
    background: 'none',
    color: 'var(--m-text-dim)',
  },
  '.cm-foldGutter .cm-gutterElement': {
    position: 'relative',
    width: `${GUTTER_PX}px`,
    padding: 0,
    // The margin doesn't grow with the text, but the lines do.
    fontSize: '12px',
    lineHeight: 'calc(1.6 * var(--m-size-body))',
    cursor: 'pointer',
    textAlign: 'center',
  },
  // A finger needs more than the mark.
  '.cm-foldGutter .cm-gutterElement span::after': {
    position: 'absolute',
    inset: `-6px ${GUTTER_PX - SIDE_PX}px -6px 0`,
    content: '""',
  },
  '.cm-foldPlaceholder': {
    margin: '0 0.3em',
    padding: '0 0.5em',
    border: 'none',
    borderRadius: 'var(--m-radius-sm)',
    background: 'var(--m-track)',
    color: 'var(--m-text-secondary)',
  },

  '.cm-searchMatch': { background: 'color-mix(in srgb, var(--m-warning) 30%, transparent)' },
  '.cm-searchMatch-selected': {
    background: 'color-mix(in srgb, var(--m-warning) 60%, transparent)',
  },
  '&.cm-focused .cm-matchingBracket': { background: 'var(--m-track)' },

  '.cm-panels': { border: 'none', background: 'var(--m-bar)', color: 'var(--m-text)' },
  '.cm-panel.cm-search': {
    display: 'flex',
    flexWrap: 'wrap',
    gap: 'var(--m-space-sm)',
    alignItems: 'center',
    padding: 'var(--m-space-sm) 44px var(--m-space-sm) var(--m-space-md)',
    borderBottom: '1px solid var(--m-border)',
    fontFamily: 'var(--m-font)',
    '& br': { display: 'none' },
    '& input, & button, & label': { margin: 0 },
    '& label': {
      display: 'flex',
      gap: 'var(--m-space-xs)',
      alignItems: 'center',
      color: 'var(--m-text-secondary)',
      fontSize: 'var(--m-size-small)',
    },
    '& [name=close]': {
      top: 0,
      right: 0,
      width: 'var(--m-touch)',
      height: 'var(--m-touch)',
      fontSize: 'var(--m-size-heading)',
      textAlign: 'center',
    },
  },
  '.cm-panel .cm-textfield': {
    flex: '1 1 100%',
    minWidth: 0,
    minHeight: '36px',
    padding: '0 var(--m-space-md)',
    border: '1px solid var(--m-border)',
    borderRadius: 'var(--m-radius-sm)',
    background: 'var(--m-field)',
    fontSize: 'var(--m-size-field)',
  },
  '.cm-panel .cm-button': {
    minHeight: '36px',
    padding: '0 var(--m-space-md)',
    border: 'none',
    borderRadius: 'var(--m-radius-sm)',
    background: 'var(--m-track)',
    fontSize: 'var(--m-size-small)',
  },

  '.cm-tooltip': {
    overflow: 'hidden',
    border: 'none',
    borderRadius: 'var(--m-radius-md)',
    background: 'var(--m-surface-layer)',
    boxShadow: 'var(--m-shadow-layer)',
    color: 'var(--m-text)',
  },
  '.cm-tooltip.cm-tooltip-autocomplete > ul': {
    minWidth: '200px',
    maxWidth: 'min(95vw, 30rem)',
    maxHeight: '264px',
    fontFamily: 'var(--m-font)',
    fontSize: 'var(--m-size-body)',
  },
  '.cm-tooltip.cm-tooltip-autocomplete > ul > li': {
    display: 'flex',
    gap: 'var(--m-space-md)',
    alignItems: 'center',
    minHeight: 'var(--m-touch)',
    padding: '0 var(--m-space-md)',
    // The names are cut where they end, and lower lines cut the feet of their letters too.
    lineHeight: 1.5,
  },
  '.cm-tooltip-autocomplete ul li[aria-selected]': {
    background: 'var(--m-chosen)',
    color: 'var(--m-text)',
  },
  '.cm-completionLabel': { overflow: 'hidden', textOverflow: 'ellipsis' },
  '.cm-completionMatchedText': { color: 'var(--m-text-accent)', textDecoration: 'none' },
  '.cm-completionDetail': {
    flex: 1,
    overflow: 'hidden',
    marginLeft: 0,
    color: 'var(--m-text-secondary)',
    fontSize: 'var(--m-size-small)',
    fontStyle: 'normal',
    textAlign: 'end',
    textOverflow: 'ellipsis',
  },
})

/** Only marks the theme as dark: the colours are the app's, which change by themselves. */
export const darkStyle = EditorView.theme({}, { dark: true })

const highlightStyle = HighlightStyle.define([
  { tag: tags.heading, fontWeight: '650' },
  { tag: tags.strong, fontWeight: '650' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: tags.strikethrough, textDecoration: 'line-through' },
  { tag: [tags.link, tags.url], color: 'var(--m-text-accent)' },
  { tag: tags.monospace, fontFamily: 'var(--m-font-mono)', fontSize: '0.875em' },
  { tag: tags.quote, color: 'var(--cm-quote-color, var(--m-text-secondary))' },
  {
    tag: [tags.processingInstruction, tags.contentSeparator, tags.labelName, tags.comment],
    color: 'var(--m-text-secondary)',
  },
])

export const editorTheme: Extension = [
  editorStyle,
  syntaxHighlighting(highlightStyle, { fallback: true }),
]
