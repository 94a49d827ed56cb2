import { findDefinitions, withDefinitions } from '@/foundation/markdown/markdown-pieces'

/** More than a screen, and made into markdown within a frame. */
const SECTION_CHARS = 20_000

const FENCE = /^[ \t>]*(`{3,}(?!.*`)|~{3,})/

/** Cuts a long note at blank lines that stand neither in code nor in a formula. */
export function cutIntoSections(text: string, size = SECTION_CHARS): string[] {
  if (text.length <= size) return [text]
  const sections: string[] = []
  let fence = ''
  let isInFormula = false
  let start = 0
  for (let line = 0; line < text.length; ) {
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
      sections.push(text.slice(start, line))
      start = line
    }
  }
  if (start < text.length) sections.push(text.slice(start))
  return withSharedDefinitions(text, sections)
}

/** What links and footnotes refer to may stand anywhere in the note. */
function withSharedDefinitions(text: string, sections: string[]): string[] {
  if (!text.includes(']:')) return sections
  const definitions = findDefinitions(text)
  return sections.map((section) => withDefinitions(section, definitions))
}
