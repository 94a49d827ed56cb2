/** One line of the table. */
export interface Result {
  what: string
  measured: number
  /** None for what is counted. */
  unit: 'ms' | 'KB' | 'MB' | '%' | '×' | ''
  /** More than this is worth a complaint. */
  limit: number
}

export function median(numbers: number[]): number {
  return numbers.toSorted((a, b) => a - b)[numbers.length >> 1] ?? Number.NaN
}
