/** Rows of cells, each the markdown of one cell; the first row is the header. */
export type CellMatrix = string[][]

/** Nothing but the marks of the row below the header. */
const DELIMITERS = /^[\s|:-]*$/

export function parseMarkdownTable(text: string): CellMatrix {
  const lines = text.trim().split('\n')
  if (lines[1] !== undefined && DELIMITERS.test(lines[1])) lines.splice(1, 1)
  return lines.map(parseRow)
}

/** A bar behind a backslash belongs to its cell. */
const PIECES = /\\[\s\S]|\||[^\\|]+|\\$/g

function parseRow(line: string): string[] {
  const cells = ['']
  for (const [piece] of line.trim().matchAll(PIECES)) {
    if (piece === '|') cells.push('')
    else cells.push(cells.pop() + (piece === '\\|' ? '|' : piece))
  }
  if (cells.length > 1 && !cells[0]) cells.shift()
  if (cells.length > 1 && !cells.at(-1)) cells.pop()
  return cells.map((cell) => cell.trim())
}

const escapeBars = (cell: string) =>
  cell.replace(/\\[\s\S]|\|/g, (written) => (written === '|' ? '\\|' : written))

const SHORTEST_RULE = 3

/** Cells are as wide as the longest of their column, so that the source can be read as well. */
export function serializeMarkdownTable(matrix: CellMatrix): string {
  const [header, ...rows] = matrix.map((row) => row.map(escapeBars))
  if (!header) return ''
  const widths = header.map((_, column) =>
    Math.max(...[header, ...rows].map((row) => row[column]?.length ?? 0)),
  )
  const lineOf = (cells: string[]) => `| ${cells.join(' | ')} |`
  const padded = (row: string[]) => row.map((cell, column) => cell.padEnd(widths[column] ?? 0))
  const rule = widths.map((width) => '-'.repeat(Math.max(width, SHORTEST_RULE)))
  return [padded(header), rule, ...rows.map(padded)].map(lineOf).join('\n')
}
