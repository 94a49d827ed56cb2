import { matchesOutsideCode } from '@/foundation/markdown/outside-code'

/** A last line of marks alone: whether they begin a list, a heading or a table shows what follows. */
const MARKS_ALONE = /(?:^|\n)(?:[-+*#>=|`~: \t]+|[ \t]*\d+[.)]?)$/
/** The names of a table's columns are a plain line until the line below them is there. */
const TABLE_NAMES_ALONE = /(?:^|\n[ \t]*\n)[ \t]*\|[^\n]*$/
const HALF_LINK = /^\[(\[[^\]\n]*\]|[^\]\n]*)(?:\](?:\([^)\n]*)?)?$/
/** A source is cited as "[[1]](https://…)"; behind the name of a note, brackets hold words. */
const SOURCE_ADDRESS = /\]\]\((?:http|h?t?t?$)/
const LAST_MARKS = /(?<![*_~`])[*_~`]+$/
const OPEN_ITALICS = /(?<![*\w])\*(?=[^\s*])[^*]*$/

/**
 * What a text that is still being written looks like as markdown: marks that wait for their other half
 * are closed or left out, so that nothing jumps when it comes.
 */
export function growingMarkdown(text: string): string {
  if (endsInCode(text)) return text.replace(/\n[ \t]*[`~]+$/, '')
  const lines = text.trimEnd().replace(MARKS_ALONE, '').replace(TABLE_NAMES_ALONE, '')
  const shown = withoutHalfLink(lines).replace(LAST_MARKS, '')
  return shown + missingMarks(shown.slice(shown.lastIndexOf('\n\n') + 1))
}

const END = '\uE000'

/** Within a block of code every sign counts. */
const endsInCode = (text: string) =>
  matchesOutsideCode(`${text}\n${END}`, new RegExp(END, 'g')).next().done === true

function withoutHalfLink(text: string): string {
  const last = text.lastIndexOf('[')
  const start = text[last - 1] === '[' && SOURCE_ADDRESS.test(text.slice(last)) ? last - 1 : last
  const [, name] = (start >= 0 && HALF_LINK.exec(text.slice(start))) || []
  if (name === undefined) return text
  return text[start - 1] === '!' ? text.slice(0, start - 1) : text.slice(0, start) + name
}

function missingMarks(paragraph: string): string {
  const count = (mark: RegExp) => words.match(mark)?.length ?? 0
  const words = paragraph.replace(/(?<!`)`+[^`]+`+/g, '')
  return [
    count(/`+/g) % 2 === 1 && '`',
    OPEN_ITALICS.test(words.replaceAll('**', '')) && '*',
    count(/\*\*/g) % 2 === 1 && '**',
  ]
    .filter(Boolean)
    .join('')
}
