import type { Locale } from '@/foundation/i18n/locale'
import type { JsonObject } from '@/foundation/values/json-values'
import type { MiniprogHostKind, MiniprogPageDocument } from '../service/records'

/** What a page knows of where it runs. */
export interface MiniprogPageEnv {
  host: MiniprogHostKind
  pkg: string
  version: string
  page: string
  query: JsonObject
  tzOffsetMinutes: number
  theme: 'light' | 'dark'
  locale: 'en' | 'zh-CN'
  device?: unknown
  capabilities?: string[]
}

export const miniprogLocale = (locale: Locale): MiniprogPageEnv['locale'] =>
  locale === 'en' ? 'en' : 'zh-CN'

/** Another one for each page load: messages with an older one are dropped. */
export const newBridgeToken = (): string =>
  Math.random().toString(36).slice(2) + Date.now().toString(36)

/** JSON that ends neither the script it stands in nor begins a comment there. */
const forScript = (value: unknown): string =>
  JSON.stringify(value)
    .replace(/<\/script/gi, (tag) => tag.replace('/', '\\/'))
    .replaceAll('<!--', '<\\!--')

const literally = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')

/** The text of the frame: the page with its token, environment and theme filled in. */
export function buildMiniprogSrcdoc(
  { html, slots }: MiniprogPageDocument,
  token: string,
  env: MiniprogPageEnv,
): string {
  const texts = new Map([
    [slots.token, forScript(token)],
    [slots.env, forScript(env)],
    [slots.theme, env.theme === 'light' ? 'light' : 'dark'],
  ])
  const anySlot = new RegExp([...texts.keys()].map(literally).join('|'), 'g')
  // All at once: a query may hold the name of a slot, which must stay as it is.
  return html.replace(anySlot, (slot) => texts.get(slot) ?? '')
}
