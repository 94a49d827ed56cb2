import type { Context } from 'hono'

/** A text for people, in the language that their app asks for. */
export function inUserLanguage<Value extends string>(
  c: Context,
  english: Value,
  chinese: Value,
): Value {
  return c.req.header('accept-language')?.startsWith('zh') ? chinese : english
}
