import { type Text, Transaction } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { changesToNote, hostChange } from './note-text'

/** The line at the top of the view, by its words: it is found again in a text that has changed. */
interface ScrollAnchor {
  lineText: string
  /** How many earlier lines have the same text. */
  occurrence: number
  offsetInLine: number
  scrollTop: number
}

function makeScrollAnchor(
  lines: readonly string[],
  topLine: number,
  offsetInLine: number,
  scrollTop: number,
): ScrollAnchor {
  const index = Math.max(0, Math.min(topLine, lines.length - 1))
  const lineText = lines[index] ?? ''
  const occurrence = lines.slice(0, index).filter((line) => line === lineText).length
  return { lineText, occurrence, offsetInLine: Math.max(0, offsetInLine), scrollTop }
}

/** Where the anchor's line stands now; null when it is gone. */
function locateScrollAnchor(text: string, anchor: ScrollAnchor): number | null {
  if (!anchor.lineText) return null
  const places: number[] = []
  let start = 0
  for (const line of text.split('\n')) {
    if (line === anchor.lineText) places.push(start + Math.min(anchor.offsetInLine, line.length))
    start += line.length + 1
  }
  return places[anchor.occurrence] ?? places[0] ?? null
}

/** A little inside the corner: the line above may still show its last pixels. */
const CORNER_PX = 12
const ANCHOR_MARGIN_PX = 8

function captureScrollAnchor(view: EditorView): ScrollAnchor {
  const { left, top } = view.scrollDOM.getBoundingClientRect()
  const { scrollTop } = view.scrollDOM
  const place = view.posAtCoords({ x: left + CORNER_PX, y: top + CORNER_PX })
  if (place === null) return makeScrollAnchor([], 0, 0, scrollTop)
  const line = view.state.doc.lineAt(place)
  return makeScrollAnchor(linesOf(view.state.doc), line.number - 1, place - line.from, scrollTop)
}

const linesOf = (doc: Text) => [...doc.iterLines()]

function restoreScrollAnchor(view: EditorView, anchor: ScrollAnchor): void {
  const place = locateScrollAnchor(view.state.doc.toString(), anchor)
  if (place === null) {
    view.scrollDOM.scrollTop = anchor.scrollTop
    return
  }
  const yMargin = ANCHOR_MARGIN_PX
  view.dispatch({ effects: EditorView.scrollIntoView(place, { y: 'start', yMargin }) })
}

/**
 * Shows another text where the reader was. Only what differs is replaced: the cursor, tables and
 * pictures elsewhere stay as they are. Undo doesn't bring the old text back, for it may come from
 * another device.
 */
export function replaceEditorText(view: EditorView, text: string): void {
  const changes = changesToNote(view.state, text.replace(/\r\n?/g, '\n'))
  if (changes.length === 0) return
  const anchor = captureScrollAnchor(view)
  view.dispatch({
    changes,
    annotations: [hostChange.of(true), Transaction.addToHistory.of(false)],
  })
  requestAnimationFrame(() => {
    if (!view.dom.isConnected) return
    // Mostly the editor has kept the place itself, to the pixel.
    const { lineText, occurrence } = captureScrollAnchor(view)
    const isInPlace = lineText === anchor.lineText && occurrence === anchor.occurrence
    if (!isInPlace) restoreScrollAnchor(view, anchor)
  })
}
