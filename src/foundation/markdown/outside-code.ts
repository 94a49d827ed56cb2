import { spanEndFinder } from './span-end'

interface Range {
  start: number
  end: number
}

/** The fence that opens a block of code, also within lists and quotes, or the marks of a span. */
const CODE_OPENING = /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(`{3,}(?=[^`\n]*$)|~{3,})|`+/gm

const PARAGRAPH_END = String.raw`\n[ \t]*\n`

function codeRanges(text: string): Range[] {
  const ranges: Range[] = []
  const opening = new RegExp(CODE_OPENING)
  const spanEnd = spanEndFinder(text, PARAGRAPH_END)
  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    const fence = match[1]
    const end = fence
      ? fenceEnd(text, opening.lastIndex, fence)
      : spanEnd(opening.lastIndex, match[0].length)
    if (end === undefined) continue
    ranges.push({ start: match.index, end })
    opening.lastIndex = end
  }
  return ranges
}

/** A fence that is never closed reaches to the end of the text. */
function fenceEnd(text: string, from: number, fence: string): number {
  const closing = new RegExp(`^[ \\t>]*${fence[0]}{${fence.length},}[ \\t]*$`, 'gm')
  closing.lastIndex = from
  return closing.exec(text) ? closing.lastIndex : text.length
}

/** What the pattern finds in a markdown text, save where code stands. */
export function* matchesOutsideCode(text: string, pattern: RegExp): Generator<RegExpExecArray> {
  const finder = new RegExp(pattern)
  const end = text.length
  for (const code of [...codeRanges(text), { start: end, end }]) {
    // What goes on through all the code that follows would be read again behind each piece of it. The
    // first sign of the code is there for patterns that ask what stands behind them.
    const beforeCode = text.slice(0, code.start + 1)
    for (let match = finder.exec(beforeCode); match; match = finder.exec(beforeCode)) {
      if (finder.lastIndex > code.start) {
        // What reaches into the code is none, but something shorter may stand before it.
        finder.lastIndex = match.index
        match = finder.exec(text.slice(0, code.start))
        if (!match) break
      }
      yield match
    }
    finder.lastIndex = code.end
  }
}

export function replaceOutsideCode(
  text: string,
  pattern: RegExp,
  replace: (match: RegExpExecArray) => string,
): string {
  let result = ''
  let copied = 0
  for (const match of matchesOutsideCode(text, pattern)) {
    result += text.slice(copied, match.index) + replace(match)
    copied = match.index + match[0].length
  }
  return result + text.slice(copied)
}
