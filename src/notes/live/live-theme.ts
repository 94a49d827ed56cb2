import { EditorView } from '@codemirror/view'

const heading = (fontSize: string) => ({ fontSize })

/** Set on the whole editor too, for callouts of any other type. */
const calloutColor = (color: string) => ({ '--cm-callout-color': `var(${color})` })

/** As the page that shows the note draws the same things, so that little moves between the two. */
export const livePreviewBaseTheme = EditorView.theme({
  '.cm-content': { ...calloutColor('--m-accent-soft'), fontFamily: 'var(--m-font)' },

  '.cm-heading': { fontWeight: '650', lineHeight: '1.3' },
  '.cm-heading-1': heading('1.6em'),
  '.cm-heading-2': heading('1.4em'),
  '.cm-heading-3': heading('1.2em'),
  '.cm-heading-4': heading('1.1em'),
  '.cm-heading-5': heading('1em'),
  '.cm-heading-6': { ...heading('0.95em'), color: 'var(--m-text-secondary)' },

  '.cm-line.cm-callout': {
    '--cm-quote-color': 'var(--m-text)',
    paddingInline: '14px',
    background: 'color-mix(in srgb, var(--cm-callout-color) 12%, transparent)',
  },
  '.cm-callout-warning, .cm-callout-question': calloutColor('--m-warning'),
  '.cm-callout-danger, .cm-callout-failure, .cm-callout-bug': calloutColor('--m-danger'),
  '.cm-callout-tip, .cm-callout-success': calloutColor('--m-success'),
  '.cm-line.cm-callout-head': {
    paddingTop: 'var(--m-space-md)',
    borderRadius: 'var(--m-radius-md) var(--m-radius-md) 0 0',
    fontWeight: '600',
  },
  '.cm-line.cm-callout-tail': {
    paddingBottom: 'var(--m-space-md)',
    borderRadius: '0 0 var(--m-radius-md) var(--m-radius-md)',
  },
  '.cm-line.cm-callout-head.cm-callout-tail': { borderRadius: 'var(--m-radius-md)' },
  '.cm-callout-title': {
    display: 'inline-flex',
    gap: 'var(--m-space-sm)',
    alignItems: 'baseline',
    width: '100%',
    verticalAlign: 'top',
    color: 'var(--m-text)',
    font: 'inherit',
    textAlign: 'start',
  },
  // The whole line answers to a finger.
  '.cm-callout-title.is-foldable': {
    margin: 'calc(-1 * var(--m-space-md)) 0',
    padding: 'var(--m-space-md) 0',
  },
  '.cm-callout-icon': {
    flex: 'none',
    width: '1.25em',
    color: 'var(--cm-callout-color)',
    textAlign: 'center',
  },
  '.cm-callout-title-text': { flex: 1, minWidth: 0 },
  '.cm-callout-fold': { color: 'var(--m-text-secondary)' },

  '.cm-wikilink-rendered': {
    color: 'var(--m-text-accent)',
    textDecoration: 'underline dotted 1px',
    textUnderlineOffset: '0.2em',
    cursor: 'pointer',
  },
  '.cm-wikilink-rendered.is-unresolved': { color: 'var(--m-text-secondary)' },

  '.cm-note-embed': {
    display: 'inline-grid',
    verticalAlign: 'top',
    gap: 'var(--m-space-xs)',
    boxSizing: 'border-box',
    width: '100%',
    margin: 'var(--m-space-xs) 0',
    padding: 'var(--m-space-md) 14px',
    border: '1px solid var(--m-border)',
    borderInlineStart: '3px solid var(--m-accent-soft)',
    borderRadius: 'var(--m-radius-md)',
    background: 'var(--m-field)',
    color: 'var(--m-text)',
    font: 'inherit',
    lineHeight: '1.45',
    textAlign: 'start',
    cursor: 'pointer',
  },
  '.cm-note-embed.is-unresolved': {
    borderInlineStartStyle: 'dashed',
    borderInlineStartColor: 'var(--m-border)',
  },
  '.cm-note-embed-title': { fontWeight: '600' },
  '.cm-note-embed-heading, .cm-note-embed-preview': {
    color: 'var(--m-text-secondary)',
    fontSize: 'var(--m-size-small)',
    whiteSpace: 'pre-line',
  },

  '.cm-math-inline .katex, .cm-math-display .katex': { fontSize: '1.12em' },
  '.cm-math-display': {
    padding: '0.25em 0',
    overflow: 'auto hidden',
    overscrollBehaviorX: 'contain',
    textAlign: 'center',
  },
  '.cm-math-display .katex-display': { margin: 0 },

  '.cm-table-image-wrapper': {
    display: 'inline-block',
    position: 'relative',
    maxWidth: '100%',
    borderRadius: 'var(--m-radius-sm)',
    verticalAlign: 'top',
    cursor: 'pointer',
  },
  '.cm-image-inline': {
    display: 'block',
    maxWidth: '100%',
    maxHeight: '400px',
    borderRadius: 'var(--m-radius-sm)',
  },
  '.cm-image-inline::selection, .cm-table-image-md:read-only::selection': { background: 'none' },
  '.cm-image-loading, .cm-image-missing': { color: 'var(--m-text-secondary)' },
  '.cm-table-image-md': {
    display: 'none',
    position: 'absolute',
    zIndex: 1,
    insetBlockEnd: 'calc(100% + 2px)',
    insetInlineStart: 0,
    maxWidth: '80vw',
    padding: '2px 8px',
    overflow: 'auto hidden',
    borderRadius: 'var(--m-radius-sm)',
    background: 'var(--m-surface-layer)',
    boxShadow: 'var(--m-shadow-small)',
    fontFamily: 'var(--m-font-mono)',
    fontSize: 'var(--m-size-small)',
    whiteSpace: 'pre',
  },
  // Above the first line it would be behind the bar, above a table's head it would be cut.
  '.cm-line:first-child .cm-table-image-md, th .cm-table-image-md': {
    insetBlock: 'var(--m-space-xs) auto',
    insetInlineStart: 'var(--m-space-xs)',
  },
  '.cm-image-selected > .cm-table-image-md, .cm-table-image-md:focus': { display: 'block' },
  // Also while it has lost the caret for a moment: what can't be seen can't get it back.
  '.cm-image-preview > .cm-table-image-md:read-write': { display: 'block' },
  '.cm-image-selected .cm-image-inline': { outline: '2px solid var(--m-focus)' },
  '.cm-image-pending-delete .cm-image-inline, .cm-image-inline.cm-image-pending-delete': {
    outline: '3px solid var(--m-danger)',
    opacity: 0.6,
  },
})
