import { matchesOutsideCode } from './outside-code'

/** Small enough to be drawn within a frame, large enough to hold a few paragraphs. */
const PIECE_CHARS = 800
/** Single paragraphs, lists and tables beyond this are cut too. */
const PIECE_MAX_CHARS = 4000
/** Footnotes stand below their piece, so that a text with footnotes is best left whole. */
const PIECE_CHARS_WITH_NOTES = 8000

/** With a copy of more in each of its pieces, a text would become many times as long. */
const MAX_COPIED_CHARS = 2000
const MAX_COPIED_TOGETHER = 10_000

/** Formulas and some HTML go on over blank lines; they are found so that no gap inside them counts. */
const PARAGRAPH_GAP = new RegExp(
  [
    String.raw`\$\$(?:(?!\$\$)[\s\S])+\$\$`,
    String.raw`<!--(?:(?!<!--)[\s\S])*?-->`,
    String.raw`<(script|style|pre|textarea)\b(?:(?!<\1\b)[\s\S])*?</\1>`,
    String.raw`(?<gap>\n[ \t]*\n)(?=\S)`,
  ].join('|'),
  'gi',
)
const LINE_GAP = /(?<gap>\n)(?=\S)/g
const WORD_GAP = /(?<gap>\s)/g
/** For what has no blanks: an address, or one piece of code after the other. */
const WITHIN_WORD = /(?<gap>\S{1,500})/gu

/** Cuts a markdown text into texts that can be drawn one by one and look the same together. */
export function splitMarkdown(text: string): string[] {
  if (text.length <= PIECE_CHARS) return text ? [text] : []
  const definitions = findDefinitions(text)
  const hasNotes = [...definitions.keys()].some((label) => label.startsWith('[^'))
  const size = hasNotes ? PIECE_CHARS_WITH_NOTES : PIECE_CHARS
  const maxSize = Math.max(size, PIECE_MAX_CHARS)
  return cutAt(PARAGRAPH_GAP, text, size)
    .flatMap((piece) => (piece.length > maxSize ? cutAtLines(piece, maxSize) : piece))
    .flatMap((piece) => (piece.length > maxSize ? cutAt(WORD_GAP, piece, maxSize) : piece))
    .flatMap((piece) => (piece.length > maxSize ? cutAt(WITHIN_WORD, piece, maxSize) : piece))
    .map((piece) => withDefinitions(piece, definitions))
}

/** Pieces as near to the size as the gaps allow. There are none in code, which is quick to draw. */
function cutAt(gaps: RegExp, text: string, size: number): string[] {
  const pieces: string[] = []
  let start = 0
  let end = 0
  const cutIfFull = (next: number) => {
    if (next - start > size && end > start) {
      pieces.push(text.slice(start, end))
      start = end
    }
    end = next
  }
  for (const { index, groups } of matchesOutsideCode(text, gaps)) {
    if (groups?.gap) cutIfFull(index + groups.gap.length)
  }
  cutIfFull(text.length)
  return [...pieces, text.slice(start)]
}

/** Of a table, its names and the line below them. */
const TABLE_HEAD = /(?<![^\n])(?=[^\n]*\|)[^\n]*\n(?=[^\n]*-)[ \t|:-]+\n/

/** A long table goes on below a copy of its head. */
function cutAtLines(piece: string, size: number): string[] {
  const found = TABLE_HEAD.exec(piece)?.[0] ?? ''
  const head = found.length > MAX_COPIED_CHARS ? '' : found
  const parts = cutAt(LINE_GAP, piece, size - head.length)
  return parts.map((part, index) => (index > 0 ? head + part : part))
}

/** A footnote goes on in indented lines; of a link, what follows is text of its own. */
const DEFINITION =
  /(?<![^\n]) {0,3}(?:\[\^[^\]\n]+\]:[ \t]*\S.*(?:\n+(?: {2,}|\t).*)*|\[[^\]\n]+\]:[ \t]*\S.*)/y
const DEFINITION_START = /(?<![^\n]) {0,3}\[[^\]\n]+\]:/g
const LABEL = /\[[^[\]\n]+\]/g

/** What links and footnotes refer to, from anywhere in the text; the first of a label counts. */
export function findDefinitions(text: string): Map<string, string> {
  const definitions = new Map<string, string>()
  if (!text.includes(']:')) return definitions
  const definition = new RegExp(DEFINITION)
  let end = 0
  for (const { index } of matchesOutsideCode(text, DEFINITION_START)) {
    // A line of the footnote before.
    if (index < end) continue
    definition.lastIndex = index
    // All of it: there may be code in it.
    const [written] = definition.exec(text) ?? []
    if (!written) continue
    end = index + written.length
    const key = written.slice(written.indexOf('['), written.indexOf(']:') + 1).toLowerCase()
    if (!definitions.has(key)) definitions.set(key, written)
  }
  return definitions
}

/** The piece with what it refers to. Pieces come in their order: what is too long goes to the first. */
export function withDefinitions(piece: string, definitions: Map<string, string>): string {
  if (definitions.size === 0) return piece
  const references = piece.replace(DEFINITION_START, '').match(LABEL) ?? []
  let copied = 0
  const used = [...new Set(references.map((label) => label.toLowerCase()))].flatMap((label) => {
    const definition = definitions.get(label)
    if (definition === undefined) return []
    copied += definition.length
    if (definition.length > MAX_COPIED_CHARS || copied > MAX_COPIED_TOGETHER) {
      definitions.delete(label)
    }
    return definition
  })
  return [piece, ...used].join('\n\n')
}
