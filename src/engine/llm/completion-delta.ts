import {
  asList,
  asPlainObject,
  asText,
  finiteNumber,
  isRecord,
  type JsonObject,
} from '@/foundation/values/json-values'
import type { ToolCallFragment } from '../turn/tool-call-chunks'

/** What one piece of a streamed answer adds to it. */
export interface CompletionDelta {
  reasoning: string
  answer: string
  toolCalls: ToolCallFragment[]
  /** Why the model ended here; absent while it goes on. */
  finish?: 'stopped' | 'cut-off' | 'moderated'
}

/** Null for a piece without a choice, such as one that only counts tokens. */
export function readCompletionDelta({ choices }: JsonObject): CompletionDelta | null {
  const choice = asPlainObject(asList(choices)[0])
  if (!choice) return null
  // An answer that doesn't stream has a whole message in its place.
  const delta = asPlainObject(choice.delta) ?? asPlainObject(choice.message) ?? {}
  const thoughts = asList(delta.content).map((part) => asPlainObject(part)?.thinking)
  const reasoning = [delta.reasoning_content, delta.reasoning, delta.thought, thoughts]
  return {
    reasoning: reasoning.map(readText).find(Boolean) ?? '',
    answer: readText(delta.content) + readText(delta.refusal),
    toolCalls: asList(delta.tool_calls).filter(isRecord).map(readFragment),
    finish: readFinish(choice.finish_reason),
  }
}

/** A text, or the texts of a list of parts. */
function readText(value: unknown): string {
  if (!Array.isArray(value)) return asText(value) ?? ''
  return value.map((part) => readText(isRecord(part) ? (part.text ?? part.refusal) : part)).join('')
}

function readFinish(reason: unknown): CompletionDelta['finish'] {
  if (reason === 'length' || reason === 'max_tokens') return 'cut-off'
  if (reason === 'content_filter') return 'moderated'
  return reason ? 'stopped' : undefined
}

function readFragment({ index, id, function: call }: JsonObject): ToolCallFragment {
  const { name, arguments: text } = asPlainObject(call) ?? {}
  return {
    index: finiteNumber(index),
    id: asText(id),
    name: asText(name),
    // Some endpoints send the object itself.
    arguments: isRecord(text) ? JSON.stringify(text) : asText(text),
  }
}
