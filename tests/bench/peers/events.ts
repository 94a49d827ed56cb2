type Listener = (...args: unknown[]) => void

/** Not a field: some that use these methods were never constructed. */
const heardBy = new WeakMap<object, Map<string, { listener: Listener; call: Listener }[]>>()

/** Node's module of this name, as far as the notes library uses it: it names no package that brings one. */
class EventEmitter {
  private get heard() {
    const heard = heardBy.get(this) ?? new Map<string, { listener: Listener; call: Listener }[]>()
    heardBy.set(this, heard)
    return heard
  }

  on(event: string, listener: Listener, call = listener): this {
    this.heard.set(event, [...(this.heard.get(event) ?? []), { listener, call }])
    return this
  }

  once(event: string, listener: Listener): this {
    const call: Listener = (...args) => {
      this.removeListener(event, listener)
      listener.apply(this, args)
    }
    return this.on(event, listener, call)
  }

  removeListener(event: string, listener: Listener): this {
    const others = this.heard.get(event)?.filter((it) => it.listener !== listener)
    this.heard.set(event, others ?? [])
    return this
  }

  removeAllListeners(event?: string): this {
    if (event === undefined) this.heard.clear()
    else this.heard.delete(event)
    return this
  }

  listeners(event: string): Listener[] {
    return (this.heard.get(event) ?? []).map(({ listener }) => listener)
  }

  listenerCount(event: string): number {
    return this.listeners(event).length
  }

  setMaxListeners(): this {
    return this
  }

  emit(event: string, ...args: unknown[]): boolean {
    const heard = this.heard.get(event) ?? []
    for (const { call } of heard) call.apply(this, args)
    return heard.length > 0
  }
}

// The library copies them from here.
for (const name of Object.getOwnPropertyNames(EventEmitter.prototype)) {
  if (name === 'constructor' || name === 'heard') continue
  Object.defineProperty(EventEmitter.prototype, name, { enumerable: true })
}

export default EventEmitter
