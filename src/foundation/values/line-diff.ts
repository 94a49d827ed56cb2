/** Beyond so many pairs of lines, all from the first change to the last is shown as replaced. */
const MAX_CELLS = 400_000

export interface DiffRow {
  type: 'same' | 'del' | 'add'
  text: string
}

const linesOf = (text: string) => (text === '' ? [] : text.split('\n'))

const rowsOf = (type: DiffRow['type'], lines: string[]) =>
  lines.map((text): DiffRow => ({ type, text }))

/** The fewest lines to delete and to add that turn the old text into the new one. */
export function diffLines(oldText: string, newText: string): DiffRow[] {
  const before = linesOf(oldText)
  const after = linesOf(newText)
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

function changedRows(before: string[], after: string[]): DiffRow[] {
  if (before.length * after.length > MAX_CELLS) {
    return [...rowsOf('del', before), ...rowsOf('add', after)]
  }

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
