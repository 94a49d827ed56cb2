import { isAbort } from '@/api/http/fetch-errors'
import { CONTENT_FILTERED_MESSAGE } from '@/api/model-errors/texts'
import { type CompletionDelta, readCompletionDelta } from '@/engine/llm/completion-delta'
import { asPlainObject, asText, isRecord, parseJson } from '@/foundation/values/json-values'
import { ModelCallError } from './model-call-error'

/**
 * Reads a streamed answer to its end and hands over each piece as it comes. An answer that breaks
 * off fails; `isTruncated`: the model had more to say than it may.
 */
export async function readCompletionStream(
  body: ReadableStream<Uint8Array>,
  onDelta: (delta: CompletionDelta) => void,
  onBytes: () => void,
): Promise<{ isTruncated: boolean }> {
  let isComplete = false
  let isTruncated = false

  const readLine = (line: string) => {
    if (!line.startsWith('data:')) return
    const data = line.slice('data:'.length).trim()
    if (data === '[DONE]') {
      isComplete = true
      return
    }
    const payload = parseJson(data)
    if (!isRecord(payload)) return
    if (payload.error) throw streamedError(payload.error)
    const delta = readCompletionDelta(payload)
    if (!delta) return
    if (delta.finish === 'moderated') {
      throw new ModelCallError(CONTENT_FILTERED_MESSAGE, { errorCode: 'CONTENT_FILTERED' })
    }
    isComplete ||= delta.finish !== undefined
    isTruncated ||= delta.finish === 'cut-off'
    onDelta(delta)
  }

  await forEachLine(body, readLine, onBytes)
  if (!isComplete) {
    throw new ModelCallError(
      'The model stream disconnected prematurely without a completion marker.',
    )
  }
  return { isTruncated }
}

async function forEachLine(
  body: ReadableStream<Uint8Array>,
  onLine: (line: string) => void,
  onBytes: () => void,
): Promise<void> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let line = ''
  for (;;) {
    const { done, value } = await reader.read().catch(failReading)
    onBytes()
    const [rest = '', ...nextLines] = decoder.decode(value, { stream: !done }).split('\n')
    line += rest
    for (const next of nextLines) {
      onLine(line)
      line = next
    }
    if (done) break
  }
  onLine(line)
}

/** Each web view words a broken connection in its own way. */
function failReading(error: unknown): never {
  if (isAbort(error)) throw error
  throw new ModelCallError('Network error: the connection broke off during the reply.')
}

/** Providers tell of a failure in a text, an object or an object in an object. */
function streamedError(error: unknown): ModelCallError {
  const details = asPlainObject(error) ?? {}
  const bodyText = asText(error) ?? JSON.stringify(error)
  return new ModelCallError(asText(details.message) || asText(details.error) || bodyText, {
    bodyText,
    errorCode: asText(details.code),
    suggest: asText(details.suggest),
  })
}
