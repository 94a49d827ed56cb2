type Entries<Value> = Readonly<Record<string, Value>>

/** The same record when nothing changes. */
export const withEntry = <Value>(entries: Entries<Value>, id: string, value: Value) =>
  entries[id] === value ? entries : { ...entries, [id]: value }

export function withoutEntry<Value>(entries: Entries<Value>, id: string): Entries<Value> {
  if (!(id in entries)) return entries
  const { [id]: _, ...others } = entries
  return others
}
