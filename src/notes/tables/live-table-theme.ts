import { EditorView } from '@codemirror/view'

const BUTTON_PX = 24

const addButton = {
  position: 'absolute',
  display: 'none',
  borderRadius: 'var(--m-radius-sm)',
  background: 'var(--m-track)',
  color: 'var(--m-text-secondary)',
  fontFamily: 'var(--m-font)',
  lineHeight: 1,
  placeItems: 'center',
  cursor: 'pointer',
}

/** As tables look on the page that shows the note. */
export const liveTableTheme = EditorView.theme({
  // Room for a finger, and for the line that it begins there.
  '.cm-content.cm-begins-with-table': { paddingTop: 'calc(12px + 1.6em)' },
  '.cm-live-table-container': { position: 'relative', fontFamily: 'var(--m-font)' },
  '.cm-live-table-scroller': {
    overflow: 'auto hidden',
    borderRadius: 'var(--m-radius-md)',
    boxShadow: 'inset 0 0 0 1px var(--m-border)',
    overscrollBehaviorX: 'contain',
  },
  '.cm-live-table': {
    width: 'max-content',
    minWidth: '100%',
    borderCollapse: 'collapse',
    fontSize: '0.935em',
    lineHeight: '1.5',
    fontVariantNumeric: 'tabular-nums',
  },
  '.cm-live-table :is(th, td)': {
    minWidth: '3em',
    maxWidth: 'clamp(9em, 37vw, 18em)',
    padding: '0.55em 0.85em',
    outline: 'none',
    textAlign: 'start',
    unicodeBidi: 'plaintext',
    verticalAlign: 'top',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'break-word',
    cursor: 'text',
  },
  '.cm-live-table th': { background: 'var(--m-field)', fontWeight: '600' },
  '.cm-live-table td': { borderTop: '1px solid var(--m-border)' },
  '.cm-live-table :is(th, td):focus': { boxShadow: 'inset 0 0 0 2px var(--m-focus)' },
  '.cm-live-table a': {
    color: 'var(--m-text-accent)',
    textDecoration: 'underline 1px',
    textUnderlineOffset: '0.2em',
    cursor: 'pointer',
  },
  '.cm-table-line-start': { display: 'inline-block' },
  '.cm-live-table .cm-image-inline': { maxHeight: '100px' },
  '.cm-table-pending-delete > .cm-live-table-scroller': {
    boxShadow: 'inset 0 0 0 2px var(--m-danger)',
    opacity: 0.6,
  },

  // In the margin and on the empty line below, so that nothing moves when they appear.
  '.cm-live-table-add-row': {
    ...addButton,
    insetBlockStart: 'calc(100% + 2px)',
    insetInline: 0,
    height: `${BUTTON_PX}px`,
  },
  '.cm-live-table-add-col': {
    ...addButton,
    insetBlock: 0,
    insetInlineStart: 'calc(100% + 2px)',
    width: `${BUTTON_PX - 4}px`,
  },
  '.cm-live-table-container:focus-within > button': { display: 'grid', zIndex: 1 },
  '.cm-tooltip.cm-cell-links': { position: 'fixed', zIndex: 100 },
})
