import { asPlainObject, asText, type JsonObject } from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { requestCloud } from '../http/cloud-request'
import type { HttpResult } from '../http/http-result'
import type { Method } from '../http/request'

export interface SecretsFailure {
  ok: false
  /** 0 when no answer came. */
  status: number
  code?: string
  error: string
}

export type SecretsResult<Data> = ({ ok: true } & Data) | SecretsFailure

export function requestSecrets(
  auth: CloudAuth,
  method: Method,
  path: string,
  body?: object,
): Promise<HttpResult> {
  return requestCloud(auth, method, `/api/client/secrets${path}`, body)
}

/** A good answer that lacks what `read` looks for is a failure too, told by the fixed text. */
export function secretsResult<Data extends object>(
  result: HttpResult,
  fixedText: string,
  read: (answer: JsonObject) => Data | null,
): SecretsResult<Data> {
  const answer = asPlainObject(result.data) ?? {}
  const data = result.ok ? read(answer) : null
  if (data) return { ok: true, ...data }
  const { status, error = `${fixedText} (${status})` } = result
  return { ok: false, status, code: asText(answer.code) || undefined, error }
}
