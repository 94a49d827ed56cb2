import { currentDeviceId } from '@/api/account/device-identity'
import { withClientHeaders, withTimezoneHeader } from '@/api/http/client-headers'
import { NOT_JSON_ERROR } from '@/api/http/http-result'
import { joinServerUrl } from '@/api/http/server-url'
import { mergeRequestMetadata, withSceneHeaders } from '@/engine/llm/llm-request-tags'
import { untilAborted } from '@/foundation/async/until-aborted'
import { withReasoningEffortHeader } from '@/foundation/models/reasoning-effort'
import type { JsonObject } from '@/foundation/values/json-values'
import type { LocalParts } from '../local-turn/local-parts'
import { ModelCallError } from './model-call-error'

export const MISSING_CREDENTIALS = 'Not authenticated — missing LLM credentials'

export interface ModelRequest {
  /** The chat, stream and message that the call serves. */
  source: [sessionId: string, streamId?: string, messageId?: string]
  /** What the call is for; the proxy books it so. */
  scene: string
  purpose: string
  reasoningEffort?: string
  headers?: Record<string, string>
  body: JsonObject
}

export type ModelCaller = Pick<LocalParts, 'account' | 'llmSessions'>

/** Calls the model of the signed-in account, through the server's proxy or at its provider. */
export async function postToModel(
  { account, llmSessions }: ModelCaller,
  { source, scene, purpose, reasoningEffort, headers, body }: ModelRequest,
  signal: AbortSignal,
): Promise<Response> {
  const metadata = await untilAborted(llmSessions.metadataFor(...source), signal)
  const { litellmUrl, mode } = account.state
  const key = account.modelKey
  if (!litellmUrl || !key) throw new Error(MISSING_CREDENTIALS)
  const common = { 'Content-Type': 'application/json', Authorization: `Bearer ${key}`, ...headers }
  const forProxy = () =>
    withSceneHeaders(withReasoningEffortHeader(common, reasoningEffort), scene, purpose)
  const response = await fetch(joinServerUrl(litellmUrl, '/chat/completions'), {
    method: 'POST',
    headers:
      mode === 'proxy'
        ? withClientHeaders(forProxy(), currentDeviceId())
        : withTimezoneHeader(common),
    body: JSON.stringify(mergeRequestMetadata(body, metadata)),
    signal,
  }).catch((error) => {
    signal.throwIfAborted()
    // Browsers say no more than "Failed to fetch", each in words of its own.
    console.warn('[Model] The call failed:', error)
    throw new ModelCallError('Network error: the server could not be reached.')
  })
  if (!response.ok) throw await readRefusal(response)
  const isWebPage = response.headers.get('content-type')?.includes('text/html')
  if (isWebPage) throw new ModelCallError(NOT_JSON_ERROR)
  return response
}

const WEB_PAGE = /^\s*<(?:!doctype|html)/i

/** The page that a proxy in between shows of its failure tells the user nothing. */
async function readRefusal(response: Response): Promise<ModelCallError> {
  const text = await response.text().catch(() => '')
  const bodyText = WEB_PAGE.test(text) ? '' : text
  return new ModelCallError(bodyText, {
    httpStatus: response.status,
    bodyText,
    statusText: response.statusText,
    errorCode: response.headers.get('X-Orbel-Error-Code') ?? undefined,
  })
}
