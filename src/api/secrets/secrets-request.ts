import { asPlainObject, asText, type JsonObject } from '@/foundation/json-values'
import { type CloudAuth, cloudAuthHeaders, cloudJsonHeaders } from '../http/client-headers'
import type { HttpResult } from '../http/http-result'
import { httpGetJson, httpPatchJson, httpPostJson, httpSendJson } from '../http/json-requests'
import { joinServerUrl } from '../http/server-url'

export interface SecretsFailure {
  ok: false
  /** 0 when no answer came. */
  status: number
  code?: string
  error: string
}

export type SecretsResult<Data> = ({ ok: true } & Data) | SecretsFailure

type Method = 'GET' | 'POST' | 'PATCH' | 'PUT' | 'DELETE'

export function requestSecrets(
  auth: CloudAuth,
  method: Method,
  path: string,
  body?: object,
): Promise<HttpResult> {
  const url = joinServerUrl(auth.webUrl, `/api/client/secrets${path}`)
  const headers = body ? cloudJsonHeaders(auth) : cloudAuthHeaders(auth)
  if (method === 'GET') return httpGetJson(url, headers)
  if (method === 'POST') return httpPostJson(url, body, headers)
  if (method === 'PATCH') return httpPatchJson(url, body, headers)
  return httpSendJson(method, url, headers, body)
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
