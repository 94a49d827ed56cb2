import type { Context } from 'hono'
import { ApiError } from './api-error'

export type JsonObject = Record<string, unknown>

export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The JSON object of a request; an empty body counts as one without members. */
export async function readBody(c: Context): Promise<JsonObject> {
  const text = await c.req.text()
  if (!text.trim()) return {}
  try {
    const body: unknown = JSON.parse(text)
    if (isObject(body)) return body
  } catch {}
  throw new ApiError(400, 'The request body must be a JSON object')
}

/** A member that must be a text with something in it. */
export function requiredText(body: JsonObject, name: string): string {
  const value = body[name]
  if (typeof value === 'string' && value.trim()) return value
  throw new ApiError(400, `"${name}" is missing`)
}

export function optionalText(body: JsonObject, name: string): string | undefined {
  const value = body[name]
  return typeof value === 'string' && value.trim() ? value : undefined
}
