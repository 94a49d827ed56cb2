import { parseJson } from '@/foundation/values/json-values'
import { getHost, type NativeHttp, type NativeHttpAnswer } from '@/platform/host'
import { headerIn, type PlainHeaders } from './client-headers'
import { errorMessageOrNetworkError } from './fetch-errors'
import { type HttpResult, isSuccessStatus, noAnswer, resultOfBody } from './http-result'
import { fetchJson, withJsonContentType } from './json-requests'

/**
 * Finite, so that a silent server cannot block the app, and longer than the 40 s for which the
 * server holds a long poll. Both are alike because iOS knows a single limit.
 */
export const NATIVE_TIME_LIMITS = { connectTimeoutMs: 60_000, readTimeoutMs: 60_000 }

/** Sends what fetch would send: members of the body without a value are left out. */
export function requestNatively(
  http: NativeHttp,
  method: string,
  url: string,
  headers: PlainHeaders,
  body?: unknown,
): Promise<NativeHttpAnswer> {
  const data = body === undefined ? undefined : JSON.parse(JSON.stringify(body))
  return http.request({ url, method, headers, data, ...NATIVE_TIME_LIMITS })
}

/** For sign-in and account calls, whose answers may be empty. */
export function nativePostJson(
  url: string,
  body: unknown,
  headers: PlainHeaders,
): Promise<HttpResult> {
  return sendAccountRequest('POST', url, withJsonContentType(headers), body)
}

export function nativeGetJson(url: string, headers: PlainHeaders): Promise<HttpResult> {
  return sendAccountRequest('GET', url, headers)
}

async function sendAccountRequest(
  method: string,
  url: string,
  headers: PlainHeaders,
  body?: unknown,
): Promise<HttpResult> {
  const http = getHost().http
  const describeFailure = errorMessageOrNetworkError
  if (!http)
    return fetchJson(url, { method, headers, body, emptyAnswer: 'allowed', describeFailure })
  try {
    const answer = await requestNatively(http, method, url, headers, body)
    return resultOfBody(answer.status, answer.data ?? '', 'allowed')
  } catch (error) {
    return noAnswer(describeFailure(error))
  }
}

/** The part of a fetch answer that a request sent by the phone's system can offer. */
export interface NativeFetchResponse {
  ok: boolean
  status: number
  statusText: string
  headers: { get(name: string): string | null }
  text(): Promise<string>
  json(): Promise<unknown>
}

export interface NativeFetchOptions {
  method?: string
  headers?: PlainHeaders
  body?: string
}

/** A fetch that leaves the web view on a phone. There the answer comes whole, not streamed. */
export async function nativeFetch(
  url: string,
  options: NativeFetchOptions = {},
): Promise<NativeFetchResponse> {
  const http = getHost().http
  if (!http) return fetch(url, options)

  const { method = 'POST', headers = {}, body } = options
  const data = body === undefined ? undefined : (parseJson(body) ?? body)
  const answer = await requestNatively(http, method, url, headers, data)
  const text = typeof answer.data === 'string' ? answer.data : JSON.stringify(answer.data ?? {})
  return {
    ok: isSuccessStatus(answer.status),
    status: answer.status,
    statusText: answer.status === 200 ? 'OK' : `HTTP ${answer.status}`,
    headers: { get: (name) => headerIn(answer.headers, name) },
    text: async () => text,
    json: async () => JSON.parse(text),
  }
}
