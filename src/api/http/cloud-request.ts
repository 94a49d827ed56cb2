import { type CloudAuth, cloudAuthHeaders, cloudJsonHeaders } from './client-headers'
import { describeFetchError } from './fetch-errors'
import type { HttpResult } from './http-result'
import { httpGetJson, httpPatchJson, httpPostJson, httpSendJson } from './json-requests'
import { joinServerUrl } from './server-url'

export type Method = 'GET' | 'POST' | 'PATCH' | 'PUT' | 'DELETE'

interface RequestOptions {
  /** For a GET, when the server may take its time. */
  timeLimitMs?: number
  /** For a PUT or DELETE, which tell broken connections in the words of their area. */
  describeFailure?: (error: unknown) => string
  /** For a GET, POST or PATCH. */
  signal?: AbortSignal
}

/** One JSON request for the signed-in account. Never throws. */
export function requestCloud(
  auth: CloudAuth,
  method: Method,
  path: string,
  body?: object,
  { timeLimitMs, describeFailure = describeFetchError, signal }: RequestOptions = {},
): Promise<HttpResult> {
  const url = joinServerUrl(auth.webUrl, path)
  const headers = body ? cloudJsonHeaders(auth) : cloudAuthHeaders(auth)
  if (method === 'GET') return httpGetJson(url, headers, signal, timeLimitMs)
  if (method === 'POST') return httpPostJson(url, body, headers, signal)
  if (method === 'PATCH') return httpPatchJson(url, body, headers, signal)
  return httpSendJson(method, url, headers, body, describeFailure)
}
