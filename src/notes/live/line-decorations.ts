import type { EditorState, Line, Range } from '@codemirror/state'
import { Decoration, type DecorationSet, type WidgetType } from '@codemirror/view'
import { formulasOf } from '@/foundation/markdown/formulas/text'
import { matchesOutsideCode } from '@/foundation/markdown/outside-code'
import { WIKILINK } from '@/foundation/markdown/wikilink-text'
import { decoded } from '@/foundation/values/decoded'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import { imagesOf } from './images/image-markdown'
import { ImagePreviewWidget } from './images/image-widget'
import {
  calloutCollapsed,
  imageResolverFacet,
  linkedNotesFacet,
  selectionTouches,
} from './live-state'
import { blocksWithin, type NoteBlock, noteBlocksField } from './note-blocks'
import { NoteEmbedWidget } from './note-embed-widget'
import { CalloutTitleWidget, MathWidget, WikilinkWidget } from './text-widgets'

const hidden = Decoration.replace({})
const drawnAs = (widget: WidgetType) => Decoration.replace({ widget })
const lineClass = (...names: string[]) => Decoration.line({ class: names.join(' ') })

/**
 * Draws the lines of the range in place: what is written between marks stays text, the marks go,
 * and widgets stand for the rest. Blocks of several lines that one widget replaces are not here.
 */
export function buildLivePreviewDecorations(
  state: EditorState,
  hasFocus: boolean,
  { from, to }: { from: number; to: number } = { from: 0, to: state.doc.length },
): DecorationSet {
  const decorations: Range<Decoration>[] = []
  const blocks = blocksWithin(state.field(noteBlocksField), from, to)
  let block = blocks.next().value
  let line = state.doc.lineAt(from)
  while (true) {
    while (block && block.to < line.from) block = blocks.next().value
    if (!block || block.from > line.from)
      decorations.push(...lineDecorations(state, line, hasFocus))
    else if (block.kind === 'callout' && !selectionTouches(state, block.from, block.to, hasFocus)) {
      decorations.push(...calloutLineDecorations(state, line, block, hasFocus))
    }
    if (line.to >= to) break
    line = state.doc.line(line.number + 1)
  }
  return Decoration.set(decorations, true)
}

type Callout = NoteBlock & { kind: 'callout' }

function* calloutLineDecorations(
  state: EditorState,
  line: Line,
  { from, to, header }: Callout,
  hasFocus: boolean,
): Generator<Range<Decoration>> {
  const { type, title, fold } = header
  const collapsed = calloutCollapsed(state, from, fold)
  const isHead = line.from === from
  const classes = ['cm-callout', `cm-callout-${type}`]
  classes.push(isHead ? 'cm-callout-head' : 'cm-callout-body-line')
  if (line.to === to || collapsed) classes.push('cm-callout-tail')
  if (collapsed) classes.push('is-collapsed')
  if (fold) classes.push('is-foldable')
  yield lineClass(...classes).range(line.from)
  if (isHead) {
    yield drawnAs(new CalloutTitleWidget(type, title, fold, collapsed)).range(line.from, line.to)
    return
  }
  const textStart = line.from + (/^>\s?/.exec(line.text)?.[0].length ?? 0)
  yield hidden.range(line.from, textStart)
  yield* textDecorations(state, line.text.slice(textStart - line.from), textStart, false, hasFocus)
}

const HEADING = /^(#{1,6})\s/

function* lineDecorations(
  state: EditorState,
  line: Line,
  hasFocus: boolean,
): Generator<Range<Decoration>> {
  const isTouched = selectionTouches(state, line.from, line.to, hasFocus)
  const [marks, { length: level = 0 } = ''] = HEADING.exec(line.text) ?? []
  if (!marks) {
    yield* textDecorations(state, line.text, line.from, isTouched, hasFocus)
    return
  }
  if (isTouched) return
  yield lineClass('cm-heading', `cm-heading-${level}`).range(line.from)
  yield hidden.range(line.from, line.from + marks.length)
}

interface Piece {
  from: number
  to: number
  decorations: Range<Decoration>[]
}

/** Of pieces that overlap the first is drawn: a picture, not the link within its brackets. */
function* textDecorations(
  state: EditorState,
  text: string,
  start: number,
  isTouched: boolean,
  hasFocus: boolean,
): Generator<Range<Decoration>> {
  const pieces = [...imagePieces(state, text, start, hasFocus)]
  if (!isTouched) pieces.push(...linkPieces(state, text, start), ...markedPieces(text, start))
  let end = start
  for (const piece of pieces.sort((a, b) => a.from - b.from || a.to - b.to)) {
    if (piece.from < end) continue
    yield* piece.decorations
    end = piece.to
  }
}

/**
 * Drawn also beside the cursor: their markdown is in the way, and can be reached through them. Only
 * one that is being typed is not: the next letter would land behind it.
 */
function* imagePieces(
  state: EditorState,
  text: string,
  start: number,
  hasFocus: boolean,
): Generator<Piece> {
  const { main } = state.selection
  for (const { from, to, ...picture } of imagesOf(text, start)) {
    if (hasFocus && main.empty && from < main.head && main.head < to) continue
    const isSelected =
      hasFocus &&
      (main.empty ? main.head === from || main.head === to : main.from === from && main.to === to)
    const widget = new ImagePreviewWidget(picture, state.facet(imageResolverFacet), isSelected)
    yield { from, to, decorations: [drawnAs(widget).range(from, to)] }
  }
}

/** Of a PDF or a film there are no first lines to show. */
const hasWords = (path: string) => ['note', 'text'].includes(vaultFileKind(path))

function* linkPieces(state: EditorState, text: string, start: number): Generator<Piece> {
  if (!text.includes('[[')) return
  const linkedNotes = state.facet(linkedNotesFacet)
  for (const match of matchesOutsideCode(text, WIKILINK)) {
    const [written, opening, ...parts] = match
    const [note = '', heading = '', display = ''] = parts.map((part) => part?.trim())
    if (!note && !heading) continue
    const from = start + match.index
    const target = heading ? `${note}#${heading}` : note
    const notes = note ? linkedNotes(target) : null
    const shown = display || [decoded(note), heading].filter(Boolean).join(' › ')
    const widget =
      opening === '![[' && notes?.every(hasWords)
        ? new NoteEmbedWidget(display, target, notes)
        : new WikilinkWidget(shown, target, notes?.length === 0)
    const to = from + written.length
    yield { from, to, decorations: [drawnAs(widget).range(from, to)] }
  }
}

const BOLD = /\*\*([^*\s](?:[^*]*[^*\s])?)\*\*/g
const ITALIC = /(^|[^*])\*([^*\s](?:[^*]*[^*\s])?)\*(?!\*)/g

/** Formulas, and words between asterisks. */
function* markedPieces(text: string, start: number): Generator<Piece> {
  for (const { from, to, tex, isDisplayed } of formulasOf(text)) {
    const range = drawnAs(new MathWidget(tex, isDisplayed)).range(start + from, start + to)
    yield { from: range.from, to: range.to, decorations: [range] }
  }
  if (!text.includes('*')) return
  const mark = (from: number, to: number): Piece => ({
    from,
    to,
    decorations: [hidden.range(from, to)],
  })
  for (const { 0: written, index } of matchesOutsideCode(text, BOLD)) {
    const [from, to] = [start + index, start + index + written.length]
    yield mark(from, from + 2)
    yield mark(to - 2, to)
  }
  for (const { 0: written, 1: before = '', index } of matchesOutsideCode(text, ITALIC)) {
    const [from, to] = [start + index + before.length, start + index + written.length]
    yield mark(from, from + 1)
    yield mark(to - 1, to)
  }
}
