import { parseModelErrorBody } from '@/api/model-errors/facts'
import { isContextLengthError } from '@/api/model-errors/kinds'
import { readAnswer } from '@/engine/llm/answer-reader'
import { GO_ON } from '@/engine/replay/format'
import { asText } from '@/foundation/values/json-values'
import type { Settings } from '../settings'
import {
  type CompletionChunk,
  type CompletionRequest,
  type ContentPart,
  isFromUser,
  type LanguageModel,
  ModelError,
  type ModelMessage,
  textOf,
} from './completion'
import { translateToolNames } from './tool-names'

type Endpoint = NonNullable<Settings['model']>

const STATUS_CODES: Record<number, string> = {
  402: 'MODEL_PROVIDER_QUOTA',
  429: 'MODEL_PROVIDER_RATE_LIMIT',
}

type Change = (request: CompletionRequest) => CompletionRequest

const without =
  (option: string): Change =>
  ({ [option]: _, ...request }) =>
    request as CompletionRequest

const inMessages =
  (change: (message: ModelMessage) => object | false | undefined): Change =>
  ({ messages, ...request }) => ({
    ...request,
    messages: messages.map((message) => ({ ...message, ...change(message) })),
  })

const UNSIGNED = 'skip_thought_signature_validator'

interface Remedy {
  /** How an endpoint asks for it: by what it says when it refuses a request. */
  refusal: RegExp
  change: Change
  /** The request itself may have been the reason: the next one goes out whole. */
  isForOnce?: true
}

/** What some endpoints need, and others would refuse. A remedy may undo those above it. */
const REMEDIES: Remedy[] = [
  // Some set as much aside as the answer may take, and have too little.
  {
    refusal: /\bmax_(\w+_)?tokens\b|request too large|maximum context length/i,
    change: without('max_tokens'),
  },
  // These models think unless they are told not to, and may not do so where there are tools.
  {
    refusal: /\btools with reasoning_effort\b/,
    change: (request) => (request.tools ? { ...request, reasoning_effort: 'none' } : request),
  },
  { refusal: /\breasoning_effort\b/, change: without('reasoning_effort') },
  // These want to read again what they thought, which isn't kept.
  {
    refusal: /\breasoning_content\b/,
    change: inMessages(({ role }) => role === 'assistant' && { reasoning_content: ' ' }),
  },
  {
    refusal: /\bOpenRouter reasoning details\b/,
    change: inMessages(({ tool_calls }) => {
      const details = { type: 'reasoning.encrypted', format: 'google-gemini-v1', data: UNSIGNED }
      return tool_calls && { reasoning_details: [{ ...details, id: tool_calls[0]?.id, index: 0 }] }
    }),
  },
  {
    refusal: /\bthought_signature\b/,
    change: inMessages(({ tool_calls }) => {
      const extra_content = { google: { thought_signature: UNSIGNED } }
      return tool_calls && { tool_calls: tool_calls.map((call) => ({ ...call, extra_content })) }
    }),
  },
  // Without tools and pictures, one can still talk with these.
  {
    refusal: /support tool|tool choice requires|(tool|function) calling is not/i,
    change: without('tools'),
    isForOnce: true,
  },
  {
    refusal: /\bat most \d+ image|\btoo many images/i,
    change: (request) => {
      const newest = request.messages.findLast(hasPicture)
      return inMessages((message) => message !== newest && withoutPictures(message))(request)
    },
    isForOnce: true,
  },
  {
    refusal: /\bimage|multimodal|\bcontent.{1,30}(string|type)/i,
    change: inMessages(withoutPictures),
    isForOnce: true,
  },
]

const inWords = (part: ContentPart) =>
  part.type === 'text' ? part.text : "[A picture that can't be shown to you]"

function hasPicture({ content }: ModelMessage): boolean {
  return Array.isArray(content) && content.some(({ type }) => type !== 'text')
}

function withoutPictures({ content }: ModelMessage) {
  return Array.isArray(content) && { content: content.map(inWords).join('\n') }
}

const HELLO: ModelMessage = { role: 'user', content: '👋' }

/** Many models want the user to speak first and last, and each side only once at a time. */
function inTurns(messages: ModelMessage[]): ModelMessage[] {
  const turns: ModelMessage[] = []
  for (const message of messages) {
    const before = turns.at(-1)
    if (message.role === 'assistant' && (!before || before.role === 'system')) turns.push(HELLO)
    const isSameSide =
      before?.role === message.role && message.role !== 'tool' && !before.tool_calls
    // After its calls, a model reads what those found that it wrote into its text.
    const isAfterTools = before?.role === 'tool' && message.role === 'user'
    if (before && (isSameSide || isAfterTools)) {
      turns.pop()
      const kept = isAfterTools ? before : message
      turns.push({ ...kept, content: joined(before.content, message.content) })
    } else {
      turns.push(message)
    }
  }
  return turns.at(-1)?.role === 'assistant' ? [...turns, { role: 'user', content: GO_ON }] : turns
}

const TOO_LONG = /request too large|reduce the length|input length|exceeds max length|超长/i

/** Other refusals name a token or a context, too, and may pass: an expired one, a canceled one. */
const isTooLong = ({ status, message }: ModelError) =>
  status === 413 ||
  TOO_LONG.test(message) ||
  (status === 400 &&
    /\b(prompt_)?tokens\b|(token|context) (count|limit|size|length)/i.test(message)) ||
  (status !== 429 &&
    !/deadline|please wait/i.test(message) &&
    isContextLengthError(undefined, message))

/** What the user is taken to say when a reply is to go on. */
const TO_GO_ON = /^(继续|continue)\s*(\[|$)/

/** From the middle one of the user's messages on; nothing when there is only one. */
function newerHalf(messages: ModelMessage[]): ModelMessage[] | undefined {
  const newest = messages.findLast(isFromUser)
  let older = messages
  if (newest && TO_GO_ON.test(textOf(newest))) {
    // It means nothing without what stands before it, however often it was said since.
    older = messages.slice(0, messages.indexOf(newest))
    older = older.slice(0, 1 + older.findLastIndex((message) => !TO_GO_ON.test(textOf(message))))
  }
  const wishes = older.filter(isFromUser)
  const first = wishes[Math.ceil(wishes.length / 2)]
  if (!first) return undefined
  const prompts = messages.filter(({ role }) => role === 'system')
  return [...prompts, ...messages.slice(messages.indexOf(first))]
}

type Content = ModelMessage['content']

function joined(first: Content, second: Content): Content {
  if (!Array.isArray(first) && !Array.isArray(second)) {
    return [first, second].filter(Boolean).join('\n\n')
  }
  return [first, second].flatMap((content) =>
    typeof content === 'string' ? [{ type: 'text', text: content }] : (content ?? []),
  )
}

/** A model behind a chat-completions endpoint. */
export function endpointModel(endpoint: Endpoint): LanguageModel {
  /** What has helped before. */
  const needed = new Set<Remedy>()

  return {
    async complete(request, { signal } = {}) {
      // Strict endpoints refuse members they don't know, and many models any temperature but their own.
      const { metadata: _, temperature: __, ...rest } = request
      const names = translateToolNames(rest)
      let { messages } = rest
      const used = new Set(needed)
      for (;;) {
        const whole: CompletionRequest = {
          ...names.encode({ ...rest, messages: inTurns(messages) }),
          model: endpoint.name,
          stream: true,
        }
        const remedies = REMEDIES.filter((remedy) => used.has(remedy))
        const body = remedies.reduce((request, { change }) => change(request), whole)
        const response = await send(endpoint, body, signal)
        if (response.ok) {
          for (const remedy of remedies) if (!remedy.isForOnce) needed.add(remedy)
          return readChunks(response, names.decode, signal)
        }
        const refusal = await readRefusal(response)
        const { message } = refusal
        // Else a long chat would never get an answer again, nor would an orbel, which has only one.
        const shorter = isTooLong(refusal) && newerHalf(messages)
        // What is too long loses its older half first, and a picture only where that is too much by itself.
        const next = REMEDIES.find(
          (remedy) =>
            !used.has(remedy) && remedy.refusal.test(message) && !(shorter && remedy.isForOnce),
        )
        if (next) {
          used.add(next)
          continue
        }
        if (!shorter) {
          // Another model may have taken its place, and refuse what that one asked for.
          needed.clear()
          console.error(`The model at ${endpoint.url} refused a request: ${message}`)
          throw refusal
        }
        messages = shorter
      }
    },
  }
}

const unreachable = (url: string) =>
  `The model at ${url} can't be reached. Check ORBEL_LLM_URL and the network.`

/** Better heard at the start than with the first message. Any answer will do. */
export async function warnWhenUnreachable({ url }: Endpoint): Promise<void> {
  await fetch(`${url}/models`, { signal: AbortSignal.timeout(10_000) }).catch(() =>
    console.warn(unreachable(url)),
  )
}

function send({ url, key }: Endpoint, body: object, signal?: AbortSignal): Promise<Response> {
  return fetch(`${url}/chat/completions`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      ...(key && { authorization: `Bearer ${key}` }),
    },
    body: JSON.stringify(body),
    signal,
  }).catch((error: Error) => {
    if (signal?.aborted) throw error
    const text = unreachable(url)
    console.error(text)
    throw new ModelError(text, 502)
  })
}

const HINTS: Record<number, string> = {
  401: ' (Check ORBEL_LLM_KEY.)',
  403: ' (Check ORBEL_LLM_KEY.)',
  404: ' (Check ORBEL_LLM_URL and ORBEL_LLM_MODEL.)',
}

async function readRefusal(response: Response): Promise<ModelError> {
  const { status } = response
  const text = (await errorText(response)) + (HINTS[status] ?? '')
  // These would read as a refusal of the Orbel account.
  const isOfAccount = [401, 402, 403].includes(status)
  return new ModelError(text, isOfAccount ? 502 : status, STATUS_CODES[status])
}

async function errorText(response: Response): Promise<string> {
  const text = await response.text()
  const message = parseModelErrorBody(text)?.message ?? text.trim()
  // The page that a proxy in between shows of its failure tells the user nothing.
  const isPage = message.startsWith('<')
  return (!isPage && message) || `The model answered with status ${response.status}`
}

async function* readChunks(
  { body }: Response,
  decode: (chunk: CompletionChunk) => CompletionChunk,
  signal?: AbortSignal,
): AsyncGenerator<CompletionChunk> {
  try {
    for await (const piece of body ? readAnswer(body) : []) {
      if (piece.error) throw new ModelError(messageOf(piece.error), 502)
      yield decode(piece as CompletionChunk)
    }
  } catch (error) {
    if (signal?.aborted || error instanceof ModelError) throw error
    console.error('The answer of the model broke off:', error)
    throw new ModelError(BROKEN_OFF, 502)
  }
}

const BROKEN_OFF = 'Network error: the connection to the model broke off during the reply.'

function messageOf(error: unknown): string {
  const text = asText(error) ?? JSON.stringify(error)
  return parseModelErrorBody(text)?.message ?? text
}
