import { type CompletionRequest, type ModelMessage, textOf } from '../completion'

/** What a scripted answer knows of the conversation it is in. */
export interface Scene {
  /** The user's newest message. */
  text: string
  isChinese: boolean
  /** How many answers this turn already holds: each tool call leads to another one. */
  round: number
  /** What the tools of this turn answered, in their order. */
  results: string[]
  /** Whether the user may be offered this tool. */
  has(tool: string): boolean
  /** How many messages the user has written, this one included. */
  userMessages: number
}

const SENT_STAMP = /\s*\[sent [^\]]+\]\s*$/
const TOOL_RESULTS = /^\s*<orbel-tool-result/

const isFromUser = (message: ModelMessage) =>
  message.role === 'user' && !TOOL_RESULTS.test(textOf(message))

export function readScene({ messages, tools = [] }: CompletionRequest): Scene {
  const start = messages.findLastIndex(isFromUser)
  const question = messages[start]
  const text = question ? textOf(question).replace(SENT_STAMP, '').trim() : ''
  const turn = messages.slice(start + 1)
  const names = new Set(tools.map((tool) => tool.function.name))
  return {
    text,
    isChinese: /\p{Script=Han}/u.test(text) || (text.startsWith('/') && prefersChinese(messages)),
    round: turn.filter(({ role }) => role === 'assistant').length,
    results: turn.filter(({ role }) => role === 'tool').map(textOf),
    has: (tool) => names.has(tool),
    userMessages: messages.filter(isFromUser).length,
  }
}

/** Commands are in no language; the messages before them are. */
function prefersChinese(messages: ModelMessage[]): boolean {
  const plain = messages.filter(
    (message) => isFromUser(message) && !textOf(message).startsWith('/'),
  )
  return /\p{Script=Han}/u.test(plain.map(textOf).join(''))
}
