import type { CompletionChunk, CompletionRequest } from './completion'

const MAX_LENGTH = 64

interface ToolNames {
  /** The request with names that every provider accepts: letters, digits, "_" and "-". */
  encode(request: CompletionRequest): CompletionRequest
  /** The chunk with the names that the caller gave its tools. */
  decode(chunk: CompletionChunk): CompletionChunk
}

/** Tools here have names such as `time.now`, which strict providers refuse. */
export function translateToolNames(request: CompletionRequest): ToolNames {
  const safeNames = new Map<string, string>()
  const ownNames = new Map<string, string>()

  const safeName = (name: string): string => {
    const known = safeNames.get(name)
    if (known) return known
    const wanted = name.replace(/[^\w-]/g, '_').slice(0, MAX_LENGTH)
    let free = wanted
    for (let n = 2; ownNames.has(free); n++) free = `${wanted.slice(0, MAX_LENGTH - 4)}_${n}`
    safeNames.set(name, free)
    ownNames.set(free, name)
    return free
  }
  // Tools come before messages: a name that needs no change must keep it.
  const tools = request.tools ?? []
  const byNeed = [...tools].sort(
    (a, b) => needsChange(a.function.name) - needsChange(b.function.name),
  )
  for (const tool of byNeed) safeName(tool.function.name)

  return {
    encode: ({ tools, messages, ...rest }) => ({
      ...rest,
      messages: messages.map((message) => ({
        ...message,
        ...(message.role === 'tool' && message.name && { name: safeName(message.name) }),
        ...(message.tool_calls && {
          tool_calls: message.tool_calls.map((call) => ({
            ...call,
            function: { ...call.function, name: safeName(call.function.name) },
          })),
        }),
      })),
      ...(tools && {
        tools: tools.map((tool) => ({
          ...tool,
          function: { ...tool.function, name: safeName(tool.function.name) },
        })),
      }),
    }),
    decode: (chunk) => ({
      ...chunk,
      choices: chunk.choices.map((choice) => {
        const calls = choice.delta?.tool_calls?.map((call) => {
          const name = call.function?.name
          const own = name && ownNames.get(name)
          return own ? { ...call, function: { ...call.function, name: own } } : call
        })
        return calls ? { ...choice, delta: { ...choice.delta, tool_calls: calls } } : choice
      }),
    }),
  }
}

const needsChange = (name: string) => Number(/[^\w-]/.test(name) || name.length > MAX_LENGTH)
