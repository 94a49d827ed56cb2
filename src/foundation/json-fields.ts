/** Reads members of decoded JSON that nobody vouches for: what doesn't fit counts as absent. */

export type JsonObject = Record<string, unknown>

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function asPlainObject(value: unknown): JsonObject | undefined {
  return isJsonObject(value) ? value : undefined
}

export function asList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

export function asText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

export function asBoolean(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined
}

/** A text that holds more than blanks, without the blanks around it. */
export function trimmedText(value: unknown): string | undefined {
  return asText(value)?.trim() || undefined
}

export function finiteNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/** A number of things: whole and not below 0. */
export function wholeCount(value: unknown): number | undefined {
  const number = finiteNumber(value)
  return number === undefined ? undefined : Math.max(0, Math.floor(number))
}

export function oneOf<Option extends string>(
  value: unknown,
  options: readonly Option[],
): Option | undefined {
  return options.find((option) => option === value)
}
