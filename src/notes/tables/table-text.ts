/** Rows of cells, each the markdown of one cell; the first row is the header. */
export type CellMatrix = string[][]

/** Nothing but the marks of the row below the header. */
const DELIMITERS = /^[\s|:-]*$/

export function parseMarkdownTable(text: string): CellMatrix {
  return readTable(text).rows.map((row) => row.cells.map(readCell))
}

/** To which side each column is set; nothing where the note leaves it open. */
export function columnSides(text: string): string[] {
  const marks = readTable(text).rule?.cells.map((cell) => cell.trim()) ?? []
  return marks.map((mark) => {
    if (!mark.endsWith(':')) return mark.startsWith(':') ? 'left' : ''
    return mark.startsWith(':') ? 'center' : 'right'
  })
}

interface Row {
  line: string
  /** As they are written, with the blanks around them. */
  cells: string[]
  /** What stands before the first cell, and after the last. */
  start: string
  end: string
}

interface Table {
  rows: Row[]
  /** The row below the header; a colon says to which side a column is set. */
  rule: Row | undefined
}

function readTable(text: string): Table {
  const rows = text.split('\n').map(readRow)
  const hasRule = rows[1] !== undefined && DELIMITERS.test(rows[1].line)
  return { rule: hasRule ? rows.splice(1, 1)[0] : undefined, rows }
}

/** A bar behind a backslash belongs to its cell. */
const PIECES = /\\[\s\S]|\||[^\\|]+|\\$/g

function readRow(line: string): Row {
  const cells = ['']
  for (const [piece] of line.matchAll(PIECES)) {
    if (piece === '|') cells.push('')
    else cells.push(cells.pop() + piece)
  }
  const start = cells.length > 1 && !cells[0]?.trim() ? `${cells.shift()}|` : ''
  const end = cells.length > 1 && !cells.at(-1)?.trim() ? `|${cells.pop()}` : ''
  return { line, cells, start, end }
}

const readCell = (written: string) =>
  written.replace(/\\[\s\S]/g, (sign) => (sign === '\\|' ? '|' : sign)).trim()

const escapeBars = (cell: string) =>
  cell.replace(/\\[\s\S]|\|/g, (written) => (written === '|' ? '\\|' : written))

const SHORTEST_RULE = 3

/**
 * Cells are as wide as the longest of their column, so that the source can be read as well. `rule`
 * holds the marks that set columns to a side.
 */
export function serializeMarkdownTable(matrix: CellMatrix, rule: readonly string[] = []): string {
  const [header, ...rows] = matrix.map((row) => row.map(escapeBars))
  if (!header) return ''
  const widths = header.map((_, column) =>
    Math.max(...[header, ...rows].map((row) => row[column]?.length ?? 0)),
  )
  const padded = (row: string[]) => row.map((cell, column) => cell.padEnd(widths[column] ?? 0))
  const dashes = widths.map((width, column) => {
    const [start = '', end = ''] = /^(:?)-*(:?)$/.exec(rule[column] ?? '')?.slice(1) ?? []
    return start + '-'.repeat(Math.max(width, SHORTEST_RULE) - (start + end).length) + end
  })
  return [padded(header), dashes, ...rows.map(padded)].map(lineOf).join('\n')
}

const lineOf = (cells: readonly string[]) => `| ${cells.join(' | ')} |`

/**
 * The source of the table after a change of its cells. One that somebody else has laid out keeps its
 * layout wherever the change leaves it room.
 */
export function editMarkdownTable(
  source: string,
  edit: (matrix: CellMatrix) => CellMatrix,
): string {
  const { rows, rule } = readTable(source)
  const before = parseMarkdownTable(source)
  const after = edit(before)
  const marks = rule?.cells.map((cell) => cell.trim()) ?? []
  if (after[0]?.length !== before[0]?.length) {
    // Columns came or went, with their marks.
    return serializeMarkdownTable(after, edit([marks])[0] ?? marks)
  }
  if (!rule || serializeMarkdownTable(before, marks) === source) {
    return serializeMarkdownTable(after, marks)
  }
  const hasSameRows = after.length === before.length
  const [header = '', ...lines] = after.map((cells, index) => {
    const same = rows[before.indexOf(cells)]
    return same?.line ?? changedLine(hasSameRows ? rows[index] : undefined, cells, rows)
  })
  return [header, rule.line, ...lines].join('\n')
}

/** Only a row between bars can take any words: in others, "-" would begin a list. */
function changedLine(row: Row | undefined, cells: readonly string[], all: readonly Row[]): string {
  // The bars of a column that stand below each other stay there as long as the words have room.
  const widths = cells.map((_, column) => evenWidth(all, column))
  if (!row?.start || !row.end || row.cells.length !== cells.length) {
    return lineOf(cells.map((cell, column) => escapeBars(cell).padEnd((widths[column] ?? 0) - 2)))
  }
  const written = row.cells.map((old, column) => {
    const cell = cells[column] ?? ''
    if (readCell(old) === cell) return old
    // An empty cell has blanks on both sides of nothing.
    const [before = ''] = /^\s?(?=\s*$)|^\s*/.exec(old) ?? []
    const [after = ''] = /\s*$/.exec(old.slice(before.length)) ?? []
    const text = before + escapeBars(cell)
    const width = widths[column]
    if (width && after) return `${text.padEnd(width - 1)} `
    // A backslash at its end would take the bar into the cell.
    return text + (after || (cell.endsWith('\\') ? ' ' : ''))
  })
  return row.start + written.join('|') + row.end
}

/** With the blanks around them; 0 where they differ. */
function evenWidth([first, ...others]: readonly Row[], column: number): number {
  const width = first?.cells[column]?.length ?? 0
  return others.every(({ cells }) => cells[column]?.length === width) ? width : 0
}
