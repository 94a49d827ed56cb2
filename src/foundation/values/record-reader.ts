import { asText, finiteNumber, isRecord, type JsonObject, positiveNumber } from './json-values'

/** Gives a value of unknown origin as what it should be, or nothing when it is something else. */
export type Read<Value> = (value: unknown) => Value | undefined

type RequiredName<Item> = {
  [Name in keyof Item]-?: object extends Pick<Item, Name> ? never : Name
}[keyof Item]

/**
 * Reads records whose fields may hold anything: a field that doesn't fit is left out, those that
 * neither table names stay, and without one of the required fields there is no record.
 */
export function recordReader<Item extends object>(
  required: { [Name in RequiredName<Item>]: Read<Item[Name]> },
  optional: { [Name in Exclude<keyof Item, RequiredName<Item>>]-?: Read<Item[Name]> },
): Read<Item> {
  const requiredNames = new Set(Object.keys(required))
  const readers = Object.entries<Read<unknown>>({ ...required, ...optional })
  return (value) => {
    if (!isRecord(value)) return undefined
    const record: JsonObject = { ...value }
    for (const [name, read] of readers) {
      const isRequired = requiredNames.has(name)
      if (!isRequired && !(name in record)) continue
      const field = read(record[name])
      if (field !== undefined) record[name] = field
      else if (isRequired) return undefined
      else delete record[name]
    }
    return record as Item
  }
}

/** Entries that don't fit are left out. */
export const listOf =
  <Item>(read: Read<Item>): Read<Item[]> =>
  (value) =>
    Array.isArray(value) ? value.map(read).filter((entry) => entry !== undefined) : undefined

export const nonEmptyText: Read<string> = (value) => asText(value) || undefined

/** Some services number what others name. */
export const idText: Read<string> = (value) =>
  nonEmptyText(value) ?? finiteNumber(value)?.toString()

/** A time as text. Some services count its milliseconds; 0 is none. */
export const timeText: Read<string> = (value) => {
  const counted = new Date(positiveNumber(value) ?? Number.NaN)
  return nonEmptyText(value) ?? (Number.isNaN(+counted) ? undefined : counted.toISOString())
}

export const onlyTrue: Read<true> = (value) => value === true || undefined

export const orElse =
  <Value>(read: Read<Value>, fallback: Value): Read<Value> =>
  (value) =>
    read(value) ?? fallback

export const orNull =
  <Value>(read: Read<Value>): Read<Value | null> =>
  (value) =>
    value === null ? null : read(value)

/** For fields that nobody relies on. */
export const asIs: Read<unknown> = (value) => value
