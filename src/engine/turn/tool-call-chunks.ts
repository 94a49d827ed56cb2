import { asText, isRecord, type JsonObject, parseJson } from '@/foundation/values/json-values'

/** A piece of a tool call, as models stream it. */
export interface ToolCallFragment {
  /** Some endpoints number no calls, and others all of them 0. */
  index?: number
  id?: string
  name?: string
  arguments?: string
  /** `arguments` is the whole text so far, not its continuation. */
  argumentsSnapshot?: boolean
}

/** A call as far as it has arrived. */
export interface StreamedToolCall {
  index: number
  /** Made here where the endpoint gave none, or one that another call has. */
  id: string
  givenId?: string
  name: string
  arguments: string
}

/** A call in the form of the chat-completions interface. */
export interface ModelToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
}

/**
 * Adds a piece to its call, which may begin with it, and gives that call. `usedIds`: those of the
 * calls before this answer, for some endpoints count anew each time.
 */
export function mergeToolCallChunks(
  calls: StreamedToolCall[],
  fragment: ToolCallFragment,
  usedIds?: ReadonlySet<string>,
): StreamedToolCall {
  const { id, name, arguments: text = '' } = fragment
  const index = fragment.index ?? calls.at(-1)?.index ?? 0
  let call = calls.findLast((known) => known.index === index)
  const isAnother = id && name && call?.givenId && call.givenId !== id
  if (!call || isAnother) {
    call = { index, id: crypto.randomUUID(), name: '', arguments: '' }
    calls.push(call)
  }
  if (id && id !== call.givenId) {
    call.givenId = id
    if (!usedIds?.has(id) && !calls.some((other) => other.id === id)) call.id = id
  }
  // Some endpoints repeat the name with every piece.
  if (name && name !== call.name) call.name += name
  call.arguments = fragment.argumentsSnapshot ? text : call.arguments + text
  return call
}

/** The calls that have a name, in their order, fit to be sent back to the model. */
export function toolChunksToOpenAiCalls(calls: readonly StreamedToolCall[]): ModelToolCall[] {
  return calls
    .filter(({ name }) => name)
    .sort((a, b) => a.index - b.index)
    .map(({ id, name, arguments: text }) => ({
      id,
      type: 'function',
      function: { name, arguments: text || '{}' },
    }))
}

/** What the model is told instead of a result. */
export const UNREADABLE_ARGUMENTS =
  'The arguments of this call could not be read: they must be one valid JSON object.'

/** The arguments of a call; nothing when the model broke their JSON. */
export function readToolArguments(text: string): JsonObject | undefined {
  if (!text.trim()) return {}
  const value = parseJson(text)
  return isRecord(value) ? value : undefined
}

/**
 * The text that a call writes into a file. Models also hand over the JSON of a file as it is, without
 * quotes. At times they leave it out: what the file holds must not go for nothing.
 */
export function contentArgument({ content }: JsonObject): string {
  if (content === undefined || content === null) throw new Error('Missing content for write')
  return asText(content) ?? JSON.stringify(content)
}

/** Some models write it in quotes. */
export const isYes = (value: unknown): boolean => value === true || value === 'true'

/** Of arguments that still arrive: all but the last one, which may not be whole. */
export const readBegunArguments = (text: string): JsonObject =>
  readToolArguments(text) ?? readToolArguments(`${text.slice(0, text.lastIndexOf(',"'))}}`) ?? {}

/** Endpoints refuse a whole conversation for one call in it whose arguments are no JSON object. */
export function callForHistory(call: ModelToolCall): ModelToolCall {
  if (readToolArguments(call.function.arguments)) return call
  return { ...call, function: { ...call.function, arguments: '{}' } }
}
