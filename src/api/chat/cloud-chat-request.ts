import { finiteNumber, isRecord, nonEmptyTrimmed } from '@/foundation/json-values'
import { type CloudAuth, cloudAuthHeaders, cloudJsonHeaders } from '../http/client-headers'
import type { HttpResult } from '../http/http-result'
import { httpGetJson, httpPatchJson, httpPostJson, httpSendJson } from '../http/json-requests'
import { joinServerUrl } from '../http/server-url'
import { CloudChatApiError } from './cloud-chat-records'

export function sessionPath(sessionId: string, rest = ''): string {
  return `/api/chat/sessions/${encodeURIComponent(sessionId)}${rest}`
}

export function turnPath(turnId: string, rest: string): string {
  return `/api/chat/turns/${encodeURIComponent(turnId)}${rest}`
}

interface CloudChatRequest {
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  path: string
  body?: unknown
  signal?: AbortSignal
  /** What to say when the failure itself has no text. */
  failure: string
}

/** The answer's shape is the caller's to check, as far as it relies on it. */
export async function requestCloudChat<Answer>(
  auth: CloudAuth,
  request: CloudChatRequest,
): Promise<Answer> {
  const result = await send(auth, request)
  if (!result.ok) throw cloudChatFailure(result, request.failure)
  return result.data as Answer
}

/** `text` serves when the failure itself has none. */
export function cloudChatFailure(
  { status, error, data }: HttpResult,
  text: string,
): CloudChatApiError {
  const { code, maxImages } = isRecord(data) ? data : {}
  return new CloudChatApiError(
    error || `${text} (${status})`,
    status,
    nonEmptyTrimmed(code),
    finiteNumber(maxImages),
  )
}

function send(
  auth: CloudAuth,
  { method, path, body, signal }: CloudChatRequest,
): Promise<HttpResult> {
  const url = joinServerUrl(auth.webUrl, path)
  switch (method) {
    case 'GET':
      return httpGetJson(url, cloudAuthHeaders(auth), signal)
    case 'POST':
      return httpPostJson(url, body, cloudJsonHeaders(auth), signal)
    case 'PATCH':
      return httpPatchJson(url, body, cloudJsonHeaders(auth), signal)
    case 'DELETE':
      return httpSendJson(method, url, cloudAuthHeaders(auth))
  }
}

/** `what` names the answer, for example "cloud session". */
export function requireValid(isValid: boolean, what: string): void {
  if (!isValid) throw new CloudChatApiError(`Network error: invalid ${what} payload.`, 0)
}
