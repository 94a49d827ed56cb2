import { EventSourceParserStream } from 'eventsource-parser/stream'
import { isRecord } from '@/foundation/values/json-values'
import type { Settings } from '../settings'
import {
  type CompletionChunk,
  type CompletionRequest,
  type LanguageModel,
  ModelError,
} from './completion'
import { translateToolNames } from './tool-names'

type Endpoint = NonNullable<Settings['model']>

const STATUS_CODES: Record<number, string> = {
  402: 'MODEL_PROVIDER_QUOTA',
  429: 'MODEL_PROVIDER_RATE_LIMIT',
}

/** A model behind an OpenAI-compatible endpoint. */
export function endpointModel(endpoint: Endpoint): LanguageModel {
  return {
    async complete(request, { signal } = {}) {
      // Strict endpoints refuse members they don't know.
      const { metadata: _, ...rest } = request
      const names = translateToolNames(rest)
      const body = { ...names.encode(rest), model: endpoint.name, stream: true }
      const response = await send(endpoint, body, signal)
      return readChunks(response, names.decode)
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

async function send(
  { url, key }: Endpoint,
  body: CompletionRequest,
  signal?: AbortSignal,
): Promise<Response> {
  const response = await fetch(`${url}/chat/completions`, {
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
  if (response.ok) return response
  const { status } = response
  const reason = await errorText(response)
  // These would read as a refusal of the Orbel sign-in.
  if (status !== 401 && status !== 403) throw new ModelError(reason, status, STATUS_CODES[status])
  const text = `The model at ${url} refused the key. Check ORBEL_LLM_KEY. (${reason})`
  console.error(text)
  throw new ModelError(text, 502)
}

async function errorText(response: Response): Promise<string> {
  const text = await response.text()
  try {
    const { error } = JSON.parse(text)
    const message = isRecord(error) ? error.message : error
    if (typeof message === 'string') return message
  } catch {}
  return text.trim() || `The model answered with status ${response.status}`
}

async function* readChunks(
  response: Response,
  decode: (chunk: CompletionChunk) => CompletionChunk,
): AsyncGenerator<CompletionChunk> {
  const events = response.body
    ?.pipeThrough(new TextDecoderStream())
    .pipeThrough(new EventSourceParserStream())
  let isComplete = false
  for await (const { data } of events ?? []) {
    if (data === '[DONE]') return
    const chunk = JSON.parse(data)
    if (chunk.error) throw new ModelError(chunk.error.message ?? String(chunk.error), 502)
    isComplete ||= chunk.choices?.some(
      ({ finish_reason }: { finish_reason?: string }) => finish_reason,
    )
    if (Array.isArray(chunk.choices)) yield decode(chunk)
  }
  if (!isComplete) throw new ModelError('The model broke off in the middle of its answer.', 502)
}
