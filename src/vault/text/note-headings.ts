/** The headings of a note, and links that lead to one: "note#heading". */

interface NoteHeading {
  level: number
  text: string
  /** Where its line begins in the text. */
  offset: number
  /** Counted from 1. */
  line: number
}

/** Headings that read the same count as the same. */
export const normalizeHeadingText = (text: string): string =>
  text.trim().replace(/\s+/g, ' ').toLowerCase()

const HEADING = /^(#{1,6})\s+(\S.*)$/s

export function listHeadings(text: string): NoteHeading[] {
  const headings: NoteHeading[] = []
  let offset = 0
  for (const [index, line] of text.split('\n').entries()) {
    const [, marks = '', title = ''] = HEADING.exec(line) ?? []
    if (marks) headings.push({ level: marks.length, text: title.trim(), offset, line: index + 1 })
    offset += line.length + 1
  }
  return headings
}

export function findHeadingOffset(text: string, wanted: string): number | null {
  const name = normalizeHeadingText(wanted)
  if (!name) return null
  const heading = listHeadings(text).find(({ text }) => normalizeHeadingText(text) === name)
  return heading?.offset ?? null
}

interface NoteTarget {
  /** Empty for a heading of the same note. */
  note: string
  heading?: string
}

/** Splits what a wikilink handler is given. */
export function parseNoteTarget(text: string): NoteTarget {
  const mark = text.indexOf('#')
  if (mark < 0) return { note: text.trim() }
  const heading = text.slice(mark + 1).trim()
  return { note: text.slice(0, mark).trim(), ...(heading && { heading }) }
}
