import type { CellMatrix } from './table-text'

/** Each answers the table as it is afterwards. */
export type TableEdit = (matrix: CellMatrix) => CellMatrix

/** New rows are as wide as the header. */
export const insertRow =
  (at: number): TableEdit =>
  (matrix) =>
    matrix.toSpliced(
      at,
      0,
      (matrix[0] ?? []).map(() => ''),
    )

export const insertColumn =
  (at: number): TableEdit =>
  (matrix) =>
    matrix.map((row) => row.toSpliced(at, 0, ''))

export const deleteRow =
  (at: number): TableEdit =>
  (matrix) =>
    matrix.toSpliced(at, 1)

export const deleteColumn =
  (at: number): TableEdit =>
  (matrix) =>
    matrix.map((row) => row.toSpliced(at, 1))

export const deleteTable: TableEdit = () => []

export const setCell =
  (row: number, column: number, text: string): TableEdit =>
  (matrix) =>
    matrix.map((cells, at) => (at === row ? cells.with(column, text) : cells))
