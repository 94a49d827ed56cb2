import { wikilinksToWords } from '@/foundation/markdown/wikilink-text'

/**
 * Where the reader is in a note, by the lines in sight: the page and the editor draw the same note
 * at different heights.
 */
export interface ReadingPlace {
  lines: readonly SeenLine[]
  /** How far down they are, from 0 to 1: the same words may stand in several places. */
  share: number
}

interface SeenLine {
  text: string
  /** Its distance from the top of the view, in pixels. */
  top: number
}

/** So much of a line tells it from most others, and is read quickly in a note of thousands. */
const READ_CHARS = 200
const COMPARED_LETTERS = 30

const ITEM_MARK = /^[\s>]*(?:[-+*]|\d{1,9}[.)])\s+(?:\[[ x]\]\s)?/i
/** The address behind a link's words. */
const LINK_TARGET = /\]\([^)\n]*\)/g

/** What a line says in the markdown and on the page alike. */
const lettersOf = (text: string) =>
  wikilinksToWords(text.slice(0, READ_CHARS))
    .replace(ITEM_MARK, '')
    .replace(LINK_TARGET, '')
    .replace(/[^\p{L}\p{N}]+/gu, '')

/** The first of the seen lines that is among the texts, and which of them it is. */
export function findPlace(
  { lines, share }: ReadingPlace,
  texts: readonly string[],
): { index: number; line: SeenLine } | null {
  const letters = texts.map(lettersOf)
  const placesOf = (isMeant: (text: string) => boolean) =>
    letters.flatMap((it, index) => (isMeant(it) ? index : []))
  const distance = (index: number) => Math.abs(index / texts.length - share)
  for (const line of lines) {
    const wanted = lettersOf(line.text).slice(0, COMPARED_LETTERS)
    if (!wanted) continue
    // On the page, an item goes on with the items within it.
    const same = placesOf((it) => it === wanted)
    const [first, ...others] = same.length > 0 ? same : placesOf((it) => it.startsWith(wanted))
    if (first === undefined) continue
    const index = others.reduce((best, it) => (distance(it) < distance(best) ? it : best), first)
    return { index, line }
  }
  return null
}
