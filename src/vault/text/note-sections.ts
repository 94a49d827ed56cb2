import { findDefinitions, withDefinitions } from '@/foundation/markdown/pieces'

/** More than a screen, and made into markdown within a frame. */
const SECTION_CHARS = 20_000

const FENCE = /^[ \t>]*(`{3,}(?=[^`]*$)|~{3,})/

/** Cuts a long note at blank lines that stand neither in code nor in a formula, as far as asked. */
export function* cutIntoSections(text: string, size = SECTION_CHARS): Generator<string, void> {
  // What links and footnotes refer to may stand anywhere in the note.
  const definitions =
    text.length > size && text.includes(']:') ? findDefinitions(text) : new Map<string, string>()
  let fence = ''
  let isInFormula = false
  let start = 0
  for (let line = 0; line < text.length && text.length > size; ) {
    const end = (text.indexOf('\n', line) + 1 || text.length + 1) - 1
    const written = text.slice(line, end)
    const mark = FENCE.exec(written)?.[1] ?? ''
    if (fence) {
      if (mark.startsWith(fence)) fence = ''
    } else if (mark) fence = mark
    else if (written.split('$$').length % 2 === 0) isInFormula = !isInFormula
    line = end + 1
    const isGap = !fence && !isInFormula && !written.trim()
    // What is indented belongs to the list above.
    if (isGap && line - start > size && /\S/.test(text[line] ?? '')) {
      yield withDefinitions(text.slice(start, line), definitions)
      start = line
    }
  }
  if (start < text.length) yield withDefinitions(text.slice(start), definitions)
}
