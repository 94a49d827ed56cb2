import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import { serverSessionTitle } from './llm-sessions'

/** What tells the proxy which chat a model call serves. */
interface LlmRequestSource {
  llmSessionId?: string
  llmSessionTitle?: string
  streamId?: string
  messageId?: string
  client?: 'ios' | 'android'
  appVersion?: string
}

export function buildLlmRequestMetadata(source: LlmRequestSource): JsonObject | undefined {
  const metadata = {
    orbel_llm_session_id: source.llmSessionId,
    orbel_llm_session_title: serverSessionTitle(source.llmSessionTitle),
    orbel_stream_id: source.streamId,
    orbel_message_id: source.messageId,
    orbel_client: source.client,
    orbel_app_version: source.appVersion,
  }
  const known = Object.entries(metadata).filter(([, value]) => value)
  return known.length > 0 ? Object.fromEntries(known) : undefined
}

/** The request with the metadata beside what it carries already. */
export function mergeRequestMetadata(
  body: JsonObject,
  metadata: JsonObject | undefined,
): JsonObject {
  if (!metadata) return body
  const own = isRecord(body.metadata) ? body.metadata : {}
  return { ...body, metadata: { ...own, ...metadata } }
}

/** What a model call is for. The proxy reads it; a model reached directly does not. */
export function withSceneHeaders(
  headers: Readonly<Record<string, string>>,
  scene?: string,
  purpose?: string,
): Record<string, string> {
  const result = { ...headers }
  if (scene) result['X-Orbel-Scene'] = scene
  if (scene && purpose) result['X-Orbel-Purpose'] = purpose
  return result
}
