import { parseModelErrorBody } from '@/api/model-errors/facts'
import { readAnswer } from '@/engine/llm/answer-reader'
import { asText } from '@/foundation/values/json-values'
import type { Settings } from '../settings'
import {
  type CompletionChunk,
  type CompletionRequest,
  type LanguageModel,
  ModelError,
  type ModelMessage,
} from './completion'
import { translateToolNames } from './tool-names'

type Endpoint = NonNullable<Settings['model']>

const STATUS_CODES: Record<number, string> = {
  402: 'MODEL_PROVIDER_QUOTA',
  429: 'MODEL_PROVIDER_RATE_LIMIT',
}

/** What endpoints may refuse, each with what takes its place; nothing where it can only go. */
const OPTIONS: Record<string, string | undefined> = {
  max_tokens: 'max_completion_tokens',
  max_completion_tokens: undefined,
  temperature: undefined,
  reasoning_effort: undefined,
}

const GO_ON: ModelMessage = {
  role: 'user',
  content: 'Go on exactly where your last message breaks off, and repeat nothing of it.',
}

/** Many models refuse to speak after themselves: when a reply is to go on, somebody has to ask for it. */
const endingWithUser = (messages: ModelMessage[]): ModelMessage[] =>
  messages.at(-1)?.role === 'assistant' ? [...messages, GO_ON] : messages

/** A model behind a chat-completions endpoint. */
export function endpointModel(endpoint: Endpoint): LanguageModel {
  const refusedOptions = new Set<string>()

  function withoutRefused(request: CompletionRequest): CompletionRequest {
    const body = { ...request }
    for (const [name, substitute] of Object.entries(OPTIONS)) {
      if (!(name in body) || !refusedOptions.has(name)) continue
      if (substitute) body[substitute] = body[name]
      delete body[name]
    }
    return body
  }

  return {
    async complete(request, { signal } = {}) {
      // Strict endpoints refuse members they don't know.
      const { metadata: _, ...rest } = request
      const names = translateToolNames(rest)
      const messages = endingWithUser(rest.messages)
      const whole = { ...names.encode({ ...rest, messages }), model: endpoint.name, stream: true }
      for (;;) {
        const body = withoutRefused(whole)
        const response = await send(endpoint, body, signal)
        if (response.ok) return readChunks(response, names.decode, signal)
        const refusal = await readRefusal(endpoint, response)
        const option = Object.keys(OPTIONS).find(
          (name) => name in body && new RegExp(`\\b${name}\\b`).test(refusal.message),
        )
        if (!option || response.status >= 500) throw refusal
        refusedOptions.add(option)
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

async function readRefusal({ url }: Endpoint, response: Response): Promise<ModelError> {
  const { status } = response
  const reason = await errorText(response)
  // These would read as a refusal of the Orbel sign-in.
  if (status !== 401 && status !== 403) return new ModelError(reason, status, STATUS_CODES[status])
  const text = `The model at ${url} refused the key. Check ORBEL_LLM_KEY. (${reason})`
  console.error(text)
  return new ModelError(text, 502)
}

async function errorText(response: Response): Promise<string> {
  const text = await response.text()
  const message = parseModelErrorBody(text)?.message
  if (message) return message
  // The page that a proxy in between shows of its failure tells the user nothing.
  const isPage = /^\s*</.test(text)
  return (!isPage && text.trim()) || `The model answered with status ${response.status}`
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
