import type { Context } from 'hono'
import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import { ApiError } from './api-error'

/** The JSON object of a request; an empty body counts as one without members. */
export async function readBody(c: Context): Promise<JsonObject> {
  const text = await c.req.text()
  if (!text.trim()) return {}
  try {
    const body: unknown = JSON.parse(text)
    if (isRecord(body)) return body
  } catch {}
  throw new ApiError(400, 'The request body must be a JSON object')
}

/** A member that must be a text with something in it; returned as it came. */
export function requiredText(body: JsonObject, name: string): string {
  const value = body[name]
  if (typeof value === 'string' && value.trim()) return value
  throw new ApiError(400, `"${name}" is missing`)
}
