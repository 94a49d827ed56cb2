import { finiteNumber, isRecord, nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { Read } from '@/foundation/values/record-reader'
import type { CloudAuth } from '../http/client-headers'
import { requestCloud } from '../http/cloud-request'
import type { HttpResult } from '../http/http-result'
import type { Method } from '../http/request'
import { CloudChatApiError } from './cloud-chat-records'

export function sessionPath(sessionId: string, rest = ''): string {
  return `/api/chat/sessions/${encodeURIComponent(sessionId)}${rest}`
}

export function turnPath(turnId: string, rest: string): string {
  return `/api/chat/turns/${encodeURIComponent(turnId)}${rest}`
}

interface CloudChatRequest {
  method: Method
  path: string
  body?: object
  signal?: AbortSignal
  /** What to say when the failure itself has no text. */
  failure: string
}

/** The answer's shape is the caller's to check, as far as it relies on it. */
export async function requestCloudChat<Answer>(
  auth: CloudAuth,
  { method, path, body, signal, failure }: CloudChatRequest,
): Promise<Answer> {
  const result = await requestCloud(auth, method, path, body, { signal })
  if (!result.ok) throw cloudChatFailure(result, failure)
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

/** `what` names the answer, for example "cloud session". */
export function requireValid(isValid: boolean, what: string): void {
  if (!isValid) throw new CloudChatApiError(`Network error: invalid ${what} payload.`, 0)
}

/** The answer as its reader gives it. */
export function readAnswer<Answer>(value: unknown, read: Read<Answer>, what: string): Answer {
  const answer = read(value)
  if (answer === undefined) requireValid(false, what)
  return answer as Answer
}
