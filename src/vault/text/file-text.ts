import { textChanges } from './text-changes'

/**
 * What editors show of a file, and the way back. Their lines end in "\n" and they know no byte-order
 * mark; the file keeps what it has of both, wherever the user has not written.
 */

const BYTE_ORDER_MARK = '\ufeff'
const LINE_ENDS = /\r\n?|\n/g

export const withoutByteOrderMark = (file: string): string =>
  file.startsWith(BYTE_ORDER_MARK) ? file.slice(1) : file

export const shownText = (file: string): string =>
  withoutByteOrderMark(file).replace(LINE_ENDS, '\n')

/**
 * The shown text as a file, with the line ends that its lines have in the newest of these files that
 * knows them. A new line ends like the one above it.
 */
export function textToFile(text: string, [newest = '', ...older]: readonly string[]): string {
  const mark = newest.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
  const files = [newest, ...older]
  // Nearly always, and soon found out in a long note.
  if (!files.some((file) => file.includes('\r'))) return mark + text
  const kinds = new Set(files.flatMap((file) => file.match(LINE_ENDS) ?? []))
  const [first = '\n'] = kinds
  if (kinds.size <= 1) return mark + text.replaceAll('\n', first)

  const known = files.map((file) => lineEndsIn(file, text))
  let line = 0
  let end = first
  return (
    mark +
    text.replaceAll('\n', (_, place) => {
      const above = end
      end = known.map((ends) => ends[line]).find((found) => found !== undefined) ?? end
      line++
      // Around an empty line, the two would be read as one end.
      if (above === '\r' && end === '\n' && text[place - 1] === '\n') end = '\r'
      return end
    })
  )
}

/** How each line of the text ends in the file; undefined for those that the file doesn't have. */
function lineEndsIn(file: string, text: string): (string | undefined)[] {
  const written = file.match(LINE_ENDS) ?? []
  const before = shownText(file)
  const ends: (string | undefined)[] = []
  let line = 0
  let place = 0
  for (const { from, to, insert } of textChanges(before, text)) {
    const removed = before.slice(from, to)
    // The first of several changed lines is still the first, and so on, up to the last one's end.
    const isInLine = !removed.endsWith('\n') && !insert.endsWith('\n')
    const start = line + countLineEnds(before.slice(place, from))
    const next = start + countLineEnds(removed) + (isInLine ? 1 : 0)
    const added = countLineEnds(insert) + (isInLine ? 1 : 0)
    const changed = written.slice(start, next)
    ends.push(...written.slice(line, start))
    for (let index = 0; index < added; index++) ends.push(changed[index])
    line = next
    place = isInLine ? before.indexOf('\n', to) + 1 || before.length : to
  }
  return [...ends, ...written.slice(line)]
}

const countLineEnds = (text: string): number => text.split('\n').length - 1
