import type { JsonObject } from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { ApiCallError, answerOrThrow, requestCloud } from '../http/cloud-request'
import type { Method } from '../http/request'

export class CloudOrbelApiError extends ApiCallError {
  override readonly name = 'CloudOrbelApiError'
}

/** The path of the orbels, of one of them, or of something that belongs to it. */
export function orbelsPath(orbelId?: string, rest = ''): string {
  return orbelId === undefined
    ? '/api/client/orbels'
    : `/api/client/orbels/${encodeURIComponent(orbelId)}${rest}`
}

/**
 * A silent server must not hold those who have changed something: the dialog waits for the answer. What
 * is made or begun anew has no limit, for a second try could do it twice.
 */
const CHANGE_LIMIT_MS = 60_000

export async function requestOrbels(
  auth: CloudAuth,
  method: Method,
  path: string,
  body?: object,
  timeLimitMs = method === 'GET' || method === 'POST' ? undefined : CHANGE_LIMIT_MS,
): Promise<JsonObject> {
  const result = await requestCloud(auth, method, path, body, { timeLimitMs })
  return answerOrThrow(result, CloudOrbelApiError)
}
