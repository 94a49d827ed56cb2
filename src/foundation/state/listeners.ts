export type Listener<Value> = (value: Value) => void
export type Unsubscribe = () => void

/** Those who want to hear of something, in the order in which they came. */
export class Listeners<Value = void> {
  private readonly all = new Set<Listener<Value>>()

  get count(): number {
    return this.all.size
  }

  readonly add = (listener: Listener<Value>): Unsubscribe => {
    this.all.add(listener)
    return () => this.all.delete(listener)
  }

  /** A listener that throws ends the delivery, and the caller gets its error. */
  notify(value: Value): void {
    for (const listener of [...this.all]) listener(value)
  }

  /** A listener that throws is passed over. */
  notifyEach(value: Value, onFailure?: (error: unknown) => void): void {
    for (const listener of [...this.all]) {
      try {
        listener(value)
      } catch (error) {
        onFailure?.(error)
      }
    }
  }
}
