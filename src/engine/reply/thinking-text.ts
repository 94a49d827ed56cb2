import type { ChatMessage } from '@/foundation/records/chat-records'
import { CodeTrail, cutOutsideCode, endsOf } from './code-places'

export const THINKING_OPEN = '<think>'
export const THINKING_CLOSE = '</think>'

/** Calls and results of tools that a model wrote into its text, perhaps as a code block. */
const TOOL_TAGS = '(?:```(?:xml|json|orbel-tool)?\\s*)?<orbel-tool(?:-result)?'
const PROTOCOL_TAGS = '<orbel-artifact>|<\\|FunctionCallBegin\\|>'

function cutThoughts(text: string) {
  if (!/<think>/i.test(text)) return { rest: text, cut: [] }
  const endAfter = endsOf(text, THINKING_CLOSE)
  return cutOutsideCode(text, THINKING_OPEN, ({ index, isInBlock }) =>
    isInBlock ? undefined : (endAfter(index) ?? text.length),
  )
}

const isClosed = (thoughts: string) => thoughts.toLowerCase().endsWith(THINKING_CLOSE)

function stripToolMarkers(text: string): string {
  if (!/<orbel-tool/i.test(text)) return text
  const endOfCall = endsOf(text, '</orbel-tool>')
  const endOfResult = endsOf(text, '</orbel-tool-result>')
  const fenceAfter = endsOf(text, '\\n[ \\t]*(?:```|~~~)')
  const endOf = (tag: string, from: number) =>
    /result$/i.test(tag) ? endOfResult(from) : endOfCall(from)
  return cutOutsideCode(text, TOOL_TAGS, ({ index, tag, isInBlock }) => {
    const isFenced = tag.startsWith('`')
    let end = endOf(tag, index)
    // One block may hold several of them.
    while (isFenced && end !== undefined) {
      const next = /^\s*<orbel-tool(?:-result)?/i.exec(text.slice(end, end + 100))?.[0]
      if (!next) break
      end = endOf(next, end)
    }
    if (end === undefined) {
      // A block that ends without the marker's end only shows what a marker looks like.
      const isShown = (isFenced || isInBlock) && fenceAfter(index + tag.length) !== undefined
      return isShown ? undefined : text.length
    }
    // A fence after a marker that none opened belongs to the code block that follows.
    const fence = isFenced ? /^\s*```/.exec(text.slice(end, end + 100))?.[0] : ''
    return end + (fence?.length ?? 0)
  }).rest
}

/** Whether the text stops in the middle of the model's reasoning. */
export function isThinkingBlockOpen(text: string): boolean {
  const last = cutThoughts(text).cut.at(-1)
  return last !== undefined && !isClosed(last)
}

export function closeThinkingIfOpen(text: string): string {
  return isThinkingBlockOpen(text) ? text + THINKING_CLOSE : text
}

/**
 * Whether reasoning that begins after this text can be shown. In the middle of code, as when a reply
 * goes on that was cut off there, its tags would be part of the code.
 */
export const canBeginThinking = (text: string): boolean =>
  !new CodeTrail().with(cutThoughts(text).rest).isInCode

export function stripThinking(text: string): string {
  return cutThoughts(text).rest.trim()
}

export function stripProtocolMarkers(text: string): string {
  if (!/<orbel-artifact>|<\|FunctionCallBegin/.test(text)) return text
  const endOfArtifact = endsOf(text, '</orbel-artifact>')
  const endOfCall = endsOf(text, '<\\|FunctionCallEnd\\|>')
  return cutOutsideCode(text, PROTOCOL_TAGS, ({ index, tag }) =>
    tag.startsWith('<|') ? endOfCall(index) : endOfArtifact(index),
  ).rest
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

interface ThinkingSplit {
  /** The finished blocks of reasoning. */
  thinking: string
  /** The reasoning that is still being written. */
  partial: string
  /** The reply itself. */
  body: string
}

/** `isGrowing`: the text is still being written, and may end in the middle of a tag. */
export function splitThinking(text: string, { isGrowing = false } = {}): ThinkingSplit {
  const { rest, cut } = cutThoughts(text)
  const last = cut.at(-1) ?? ''
  const isOpen = last !== '' && !isClosed(last)
  const closed = isOpen ? cut.slice(0, -1) : cut
  const arriving = isGrowing ? partialTagSuffixLength(rest, THINKING_OPEN) : 0
  return {
    thinking: closed
      .map((block) => block.slice(THINKING_OPEN.length, -THINKING_CLOSE.length).trim())
      .join('\n\n'),
    partial: isOpen ? last.slice(THINKING_OPEN.length).trim() : '',
    body: stripToolMarkers(rest.slice(0, rest.length - arriving)).trim(),
  }
}

export function replyBodyText(text: string): string {
  return splitThinking(text).body
}
