import { WRITTEN_SINCE } from '@/engine/free-chat/reply-debt'
import type { JsonObject } from '@/foundation/values/json-values'
import { type CompletionOptions, type CompletionRequest, isFromUser, textOf } from '../completion'

/** One thing that a scripted answer does. */
export type Step =
  | { think: string }
  | { say: string }
  /** The answer ends here; the next one has the result. */
  | { call: string; with: JsonObject }
  | { fail: string; status: number; code?: string }
  /** The model ran into its length limit. */
  | { cutOff: true }

/** What a scripted answer knows of the conversation it is in. */
export interface Scene {
  /** The user's newest message. */
  text: string
  isChinese: boolean
  /** Pictures that came with the message. */
  images: number
  /** How many answers this turn already holds: each tool call leads to another one. */
  round: number
  /** What the tools of this turn answered, in their order. */
  results: string[]
  /** Whether the user may be offered this tool. */
  has(tool: string): boolean
  /** How many messages the user has written, this one included. */
  userMessages: number
}

const HAN = /\p{Script=Han}/u
const SENT_STAMP = /\s*\[sent [^\]]+\]\s*$/

export function readScene(
  { messages, tools = [] }: CompletionRequest,
  language: CompletionOptions['language'] = 'en',
): Scene {
  const start = messages.findLastIndex(isFromUser)
  const question = messages[start]
  const [asked = ''] = question ? textOf(question).split(WRITTEN_SINCE) : []
  const text = asked.replace(SENT_STAMP, '').trim()
  // Commands are in no language.
  const words = text.replace(/^\/.*/, '')
  const turn = messages.slice(start + 1)
  const names = new Set(tools.map((tool) => tool.function.name))
  return {
    text,
    isChinese: HAN.test(text) || (!/\p{L}/u.test(words) && language === 'zh'),
    images: Array.isArray(question?.content)
      ? question.content.filter(({ type }) => type === 'image_url').length
      : 0,
    round: turn.filter(({ role }) => role === 'assistant').length,
    results: turn.filter(({ role }) => role === 'tool').map(textOf),
    has: (tool) => names.has(tool),
    userMessages: messages.filter(isFromUser).length,
  }
}
