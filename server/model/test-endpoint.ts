import { randomUUID } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { ModelMessage } from './completion'

interface EndpointRequest {
  messages: ModelMessage[]
  tools?: { function: { name: string } }[]
  [option: string]: unknown
}

/** One answer of the model, as the endpoint sends it. */
type EndpointAnswer = (response: ServerResponse) => unknown

interface StreamOptions {
  /** Null: the answer breaks off. */
  finish?: string | null
  /** One byte at a time. */
  inBytes?: boolean
  /** What follows the last event. */
  end?: string
}

/** An answer in pieces, each a `delta` of the chat-completions format. */
export function streamed(
  deltas: object[],
  { finish = 'stop', inBytes = false, end = 'data: [DONE]\n\n' }: StreamOptions = {},
): EndpointAnswer {
  const choices = deltas.map((delta) => ({ index: 0, delta, finish_reason: null as string | null }))
  if (finish) choices.push({ index: 0, delta: {}, finish_reason: finish })
  const text = choices.map((choice) => `data: ${JSON.stringify({ choices: [choice] })}`)
  return async (response) => {
    if (!response.headersSent) response.writeHead(200, { 'content-type': 'text/event-stream' })
    const body = Buffer.from(text.join('\n\n') + (end && `\n\n${end}`))
    if (!inBytes) return response.end(body)
    for (const byte of body) {
      response.write(Buffer.of(byte))
      await nextTurn()
    }
    response.end()
  }
}

/** An answer that calls tools, each with its arguments as they are then. */
export function calling(...calls: [name: string, args: object][]): EndpointAnswer {
  return (response) => {
    const tool_calls = calls.map(([name, args], index) => ({
      index,
      id: randomUUID(),
      type: 'function',
      function: { name, arguments: JSON.stringify(args) },
    }))
    return streamed([{ tool_calls }], { finish: 'tool_calls' })(response)
  }
}

/** For a reminder. Until the model sets it, a busy machine may take long. */
export const inAMoment = {
  type: 'once',
  get runAt() {
    return new Date(Date.now() + 1500).toISOString()
  },
}

export const answered = (body: string, type = 'application/json') => refused(200, body, type)

/** An answer that stays at its reasoning until something has happened. */
const heldUntil =
  (isFree: Promise<void>): EndpointAnswer =>
  async (response) => {
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    response.write('data: {"choices":[{"delta":{"reasoning_content":"Hm"}}]}\n\n')
    await isFree
    await streamed([{ content: 'Done.' }])(response)
  }

export const refused =
  (status: number, body: string, type = 'application/json'): EndpointAnswer =>
  (response) =>
    response.writeHead(status, { 'content-type': type }).end(body)

/** The connection is cut in the middle of a sentence. */
export const cutShort: EndpointAnswer = (response) => {
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  response.write('data: {"choices":[{"delta":{"content":"Half a sen"}}]}\n\ndata: {"cho', () =>
    response.destroy(),
  )
}

const callsIn = ({ messages }: EndpointRequest) =>
  messages.flatMap((message) => message.tool_calls ?? [])

/** What only the strictest endpoints refuse. */
function unknownIn(request: EndpointRequest): string | undefined {
  const { messages: _, tools = [], ...options } = request
  const known = ['model', 'stream']
  const unknown = Object.keys(options).find((name) => !known.includes(name))
  if (unknown) return `Unsupported parameter: '${unknown}' is not supported with this model.`
  const names = [...tools, ...callsIn(request)].map((tool) => tool.function.name)
  return names.every((name) => /^[\w-]{1,64}$/.test(name)) ? undefined : 'Invalid tool name'
}

/** What endpoints refuse a whole conversation for; nothing when it is in order. */
function faultOf(request: EndpointRequest): string | undefined {
  const { messages } = request
  const calls = callsIn(request)
  for (const { id, function: call } of calls) {
    const answers = messages.filter((message) => message.tool_call_id === id)
    if (answers.length !== 1) return `The tool call ${id} has ${answers.length} results`
    if (!/^\{.*\}$/s.test(JSON.stringify(safeParse(call.arguments)))) return 'Invalid arguments'
  }
  if (messages.at(-1)?.role === 'assistant') return 'The conversation must end with a user message'
  const spoken = messages.filter(
    ({ role, tool_calls }) => /user|assistant/.test(role) && !tool_calls,
  )
  if (spoken.some(({ role }, index) => (role === 'user') !== (index % 2 === 0))) {
    return 'Conversation roles must alternate user/assistant/user/assistant/...'
  }
  if (messages.some(({ role }, index) => role === 'user' && messages[index - 1]?.role === 'tool')) {
    return "Unexpected role 'user' after role 'tool'"
  }
  const isEmpty = ({ content, tool_calls }: ModelMessage) => !content?.length && !tool_calls
  return messages.some(isEmpty) ? 'A message must not be empty' : undefined
}

function safeParse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/**
 * A chat-completions endpoint for tests, by default as strict as the strictest. It gives the answers that a
 * test has put into `answers`, one for each request, and then "Fine."
 */
export async function startTestEndpoint({ takesAnyOption = false } = {}) {
  const requests: EndpointRequest[] = []
  const answers: EndpointAnswer[] = []
  /** What it calls a chat, when it is asked for a title. */
  const titles: string[] = []
  const server = createServer(async (request, response) => {
    let text = ''
    for await (const chunk of request) text += chunk
    const body: EndpointRequest = JSON.parse(text || '{"messages":[]}')
    const fault = (takesAnyOption ? undefined : unknownIn(body)) ?? faultOf(body)
    if (fault) return refused(400, JSON.stringify({ error: { message: fault } }))(response)
    if (String(body.messages[0]?.content).includes('chat title')) {
      return streamed([{ content: titles.shift() ?? 'A talk' }])(response)
    }
    requests.push(body)
    const answer = answers.shift() ?? streamed([{ content: 'Fine.' }])
    await answer(response)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`
  return {
    url,
    requests,
    answers,
    titles,
    /** The next answer goes on only when the returned function is called. */
    holdNextAnswer(): () => void {
      let letGo = () => {}
      answers.push(heldUntil(new Promise((resolve) => (letGo = resolve))))
      return letGo
    },
    stop: () => {
      server.closeAllConnections()
      server.close()
    },
  }
}
