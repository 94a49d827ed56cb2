/** Each pair of lines takes time and room: beyond so many, the texts are compared piece by piece. */
const MAX_CELLS = 400_000
const LINES_IN_PIECE = 600

export interface DiffRow {
  type: 'same' | 'del' | 'add'
  text: string
}

const linesOf = (text: string) => (text === '' ? [] : text.split('\n'))

const rowsOf = (type: DiffRow['type'], lines: string[]) =>
  lines.map((text): DiffRow => ({ type, text }))

/** The fewest lines to delete and to add that turn the old text into the new one. */
export const diffLines = (oldText: string, newText: string): DiffRow[] =>
  diffRows(linesOf(oldText), linesOf(newText))

function diffRows(before: string[], after: string[]): DiffRow[] {
  const isSame = (place: number) => before.at(place) === after.at(place)
  // Most changes are small, with the same around them.
  const most = Math.min(before.length, after.length)
  let start = 0
  while (start < most && isSame(start)) start++
  let end = 0
  while (end < most - start && isSame(-1 - end)) end++
  return [
    ...rowsOf('same', before.slice(0, start)),
    ...changedRows(
      before.slice(start, before.length - end),
      after.slice(start, after.length - end),
    ),
    ...rowsOf('same', before.slice(before.length - end)),
  ]
}

function rowsByPiece(before: string[], after: string[]): DiffRow[] {
  const all: DiffRow[] = []
  let i = 0
  let j = 0
  while (i < before.length || j < after.length) {
    const rows = diffRows(before.slice(i, i + LINES_IN_PIECE), after.slice(j, j + LINES_IN_PIECE))
    // What differs at the end of a piece may stand in the next one of the other text.
    const end = rows.findLastIndex(({ type }) => type === 'same') + 1
    const sure = end > LINES_IN_PIECE / 2 ? rows.slice(0, end) : rows
    for (const row of sure) {
      all.push(row)
      if (row.type !== 'add') i++
      if (row.type !== 'del') j++
    }
  }
  return all
}

function changedRows(before: string[], after: string[]): DiffRow[] {
  if (before.length * after.length > MAX_CELLS) return rowsByPiece(before, after)

  const width = after.length + 1
  const common = commonLineCounts(before, after)
  const commonFrom = (i: number, j: number) => common[i * width + j] ?? 0
  const rows: DiffRow[] = []
  let i = 0
  let j = 0
  while (i < before.length && j < after.length) {
    const oldLine = before[i] ?? ''
    const newLine = after[j] ?? ''
    if (oldLine === newLine) {
      rows.push({ type: 'same', text: oldLine })
      i++
      j++
    } else if (commonFrom(i + 1, j) >= commonFrom(i, j + 1)) {
      rows.push({ type: 'del', text: oldLine })
      i++
    } else {
      rows.push({ type: 'add', text: newLine })
      j++
    }
  }
  return [...rows, ...rowsOf('del', before.slice(i)), ...rowsOf('add', after.slice(j))]
}

/** For each pair of places, how many lines the texts still have in common from there on. */
function commonLineCounts(before: string[], after: string[]): Uint32Array {
  const width = after.length + 1
  const counts = new Uint32Array((before.length + 1) * width)
  for (let i = before.length - 1; i >= 0; i--) {
    for (let j = after.length - 1; j >= 0; j--) {
      const cell = i * width + j
      counts[cell] =
        before[i] === after[j]
          ? (counts[cell + width + 1] ?? 0) + 1
          : Math.max(counts[cell + width] ?? 0, counts[cell + 1] ?? 0)
    }
  }
  return counts
}
