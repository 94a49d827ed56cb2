import { readCompletionDelta } from '@/engine/llm/completion-delta'
import { asPlainObject } from '@/foundation/values/json-values'
import { type ModelCaller, type ModelRequest, postToModel } from './model-request'
import { SilenceWatch } from './silence-watch'

/** Asks the model something beside the conversation. An answer without text gives an empty one. */
export async function askModelAside(
  caller: ModelCaller,
  { body, ...request }: ModelRequest,
  signal?: AbortSignal,
): Promise<string> {
  const watch = new SilenceWatch(signal)
  try {
    const whole = { model: 'auto', stream: false, ...body }
    const response = await postToModel(caller, { ...request, body: whole }, watch.signal)
    const completion = asPlainObject(await response.json()) ?? {}
    return readCompletionDelta(completion)?.answer ?? ''
  } catch (error) {
    throw watch.error ?? error
  } finally {
    watch.end()
  }
}
