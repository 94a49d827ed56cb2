import type { JsonObject } from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { ApiCallError, answerOrThrow, type Method, requestCloud } from '../http/cloud-request'

export class CloudOrbelApiError extends ApiCallError {
  override readonly name = 'CloudOrbelApiError'
}

/** The path of the orbels, of one of them, or of something that belongs to it. */
export function orbelsPath(orbelId?: string, rest = ''): string {
  return orbelId === undefined
    ? '/api/client/orbels'
    : `/api/client/orbels/${encodeURIComponent(orbelId)}${rest}`
}

export async function requestOrbels(
  auth: CloudAuth,
  method: Method,
  path: string,
  body?: object,
): Promise<JsonObject> {
  return answerOrThrow(await requestCloud(auth, method, path, body), CloudOrbelApiError)
}
