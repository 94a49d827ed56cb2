import { parseModelErrorBody } from '@/api/model-errors/facts'
import { CONTENT_FILTERED_MESSAGE } from '@/api/model-errors/texts'
import { readAnswer } from '@/engine/llm/answer-reader'
import { type CompletionDelta, readCompletionDelta } from '@/engine/llm/completion-delta'
import { asText } from '@/foundation/values/json-values'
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
  let isTruncated = false
  for await (const piece of readAnswer(body, onBytes)) {
    if (piece.error) throw streamedError(piece.error)
    const delta = readCompletionDelta(piece)
    if (!delta) continue
    if (delta.finish === 'moderated') {
      throw new ModelCallError(CONTENT_FILTERED_MESSAGE, { errorCode: 'CONTENT_FILTERED' })
    }
    isTruncated ||= delta.finish === 'cut-off'
    onDelta(delta)
  }
  return { isTruncated }
}

function streamedError(error: unknown): ModelCallError {
  const bodyText = asText(error) ?? JSON.stringify(error)
  const { message, code, suggest } = parseModelErrorBody(bodyText) ?? {}
  return new ModelCallError(message ?? bodyText, { bodyText, errorCode: code, suggest })
}
