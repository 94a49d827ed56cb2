import type { ChatMessage } from '@/foundation/records/chat-records'

export const THINKING_OPEN = '<think>'
export const THINKING_CLOSE = '</think>'

const CLOSED_THINKING = /<think>([\s\S]*?)<\/think>/gi
const ALL_THINKING = /<think>[\s\S]*?(?:<\/think>|$)/gi

/** Calls and results of tools that a model wrote into its text, with the code fence around them. */
const TOOL_MARKERS =
  /(```(?:xml|json|orbel-tool)?\s*)?<(orbel-tool(?:-result)?)[\s\S]*?(?:<\/\2>|$)(\s*```)?/gi

/** A fence after a marker that none opened belongs to the code block that follows. */
const stripToolMarkers = (text: string) =>
  text.replace(TOOL_MARKERS, (_, opening?: string, _name?: string, fence = '') =>
    opening ? '' : fence,
  )

const PROTOCOL_MARKERS =
  /<orbel-artifact>[\s\S]*?<\/orbel-artifact>|<\|FunctionCallBegin\|>[\s\S]*?<\|FunctionCallEnd\|>/g

/** Whether the text stops in the middle of the model's reasoning. */
export function isThinkingBlockOpen(text: string): boolean {
  return text.lastIndexOf(THINKING_OPEN) > text.lastIndexOf(THINKING_CLOSE)
}

export function closeThinkingIfOpen(text: string): string {
  return isThinkingBlockOpen(text) ? text + THINKING_CLOSE : text
}

export function applyReasoningToContent(text: string, reasoning: string): string {
  if (!reasoning) return text
  return isThinkingBlockOpen(text) ? text + reasoning : text + THINKING_OPEN + reasoning
}

export function stripThinking(text: string): string {
  return text.replace(ALL_THINKING, '').trim()
}

export function stripProtocolMarkers(text: string): string {
  return text.replace(PROTOCOL_MARKERS, '')
}

/** A message's text as people and models read it again later. */
export function displayContentForRole(role: ChatMessage['role'], text: string): string {
  const content = stripProtocolMarkers(text)
  return role === 'assistant' ? stripThinking(content) : content
}

/** The length of a tag's beginning with which the text ends, such as "<thi"; 0 for none. */
export function partialTagSuffixLength(text: string, tag: string): number {
  for (let length = Math.min(tag.length - 1, text.length); length > 0; length--) {
    if (text.endsWith(tag.slice(0, length))) return length
  }
  return 0
}

/** Takes off the beginning of a think tag that is still arriving. */
function trimPartialThinkTags(body: string, text: string): string {
  const end = text.trimEnd()
  const length = partialTagSuffixLength(end, THINKING_OPEN)
  return length > 0 && body.endsWith(end.slice(-length)) ? body.slice(0, -length).trimEnd() : body
}

interface ThinkingSplit {
  /** The finished blocks of reasoning. */
  thinking: string
  /** The reasoning that is still being written. */
  partial: string
  /** The reply itself. */
  body: string
}

export function splitThinking(text: string, { stripOrbelToolMarkers = true } = {}): ThinkingSplit {
  const blocks = Array.from(text.matchAll(CLOSED_THINKING), ([, inner = '']) => inner.trim())
  const [, ...afterTags] = text.split(/<think>/i)
  const lastThoughts = afterTags.at(-1) ?? ''
  const body = trimPartialThinkTags(stripThinking(text), text)
  return {
    thinking: blocks.join('\n\n'),
    partial: /<\/think>/i.test(lastThoughts) ? '' : lastThoughts.trim(),
    body: stripOrbelToolMarkers ? stripToolMarkers(body).trim() : body,
  }
}

export function replyBodyText(text: string): string {
  return splitThinking(text).body
}
