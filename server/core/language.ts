import type { Context } from 'hono'

/** A text for people, in the language that their app asks for. */
export function inUserLanguage(c: Context, english: string, chinese: string): string {
  return c.req.header('accept-language')?.startsWith('zh') ? chinese : english
}
