import type { Rows } from '../../core/state/rows'

/** Rows for tests. A copy of them is a backup. */
export class MemoryRows implements Rows {
  constructor(private rows = new Map<string, string>()) {}

  copy(): MemoryRows {
    return new MemoryRows(new Map(this.rows))
  }

  /** Takes over the state of a copy. */
  restore(backup: MemoryRows): void {
    this.rows = new Map(backup.rows)
  }

  get<Row>(name: string): Row | undefined {
    const text = this.rows.get(name)
    return text === undefined ? undefined : JSON.parse(text)
  }

  put(name: string, row: unknown): void {
    this.rows.set(name, JSON.stringify(row))
  }

  remove(name: string): void {
    this.rows.delete(name)
  }

  startingWith<Row>(prefix: string, from = prefix): [string, Row][] {
    const names = [...this.rows.keys()].filter((name) => name.startsWith(prefix) && name >= from)
    return names.sort().map((name) => [name, this.get<Row>(name) as Row])
  }

  atomically<Result>(change: () => Result): Result {
    const before = this.copy()
    try {
      return change()
    } catch (error) {
      this.restore(before)
      throw error
    }
  }
}
