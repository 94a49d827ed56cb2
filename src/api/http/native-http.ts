import { untilAborted } from '@/foundation/async/until-aborted'
import { parseJson } from '@/foundation/values/json-values'
import { type NativeHttp, type NativeHttpAnswer, phoneHttp } from '@/platform/host'
import { headerIn, type PlainHeaders } from './client-headers'
import { isSuccessStatus } from './http-result'

/**
 * Finite, so that a silent server cannot block the app, and longer than the 40 s for which the
 * server holds a long poll.
 */
const PATIENCE_MS = 60_000

interface PhoneRequest {
  method?: string
  url: string
  headers?: PlainHeaders
  /** Bytes go out as they are, anything else as fetch would send it as JSON. */
  body?: unknown
  signal?: AbortSignal
  timeLimitMs?: number
  responseType?: 'arraybuffer'
}

/**
 * Lets the phone's system send a request. It can't be told to stop: after the signal, nobody waits for
 * the answer any more.
 */
export function requestNatively(http: NativeHttp, wanted: PhoneRequest): Promise<NativeHttpAnswer> {
  const { method = 'GET', url, headers = {}, body, signal, timeLimitMs = PATIENCE_MS } = wanted
  const isValue = body !== undefined && !(body instanceof Uint8Array)
  const answer = http.request({
    url,
    method,
    headers,
    // Members without a value are left out.
    data: isValue ? JSON.parse(JSON.stringify(body)) : body,
    responseType: wanted.responseType,
    // Both are alike because iOS knows a single limit.
    connectTimeoutMs: timeLimitMs,
    readTimeoutMs: timeLimitMs,
  })
  return signal ? untilAborted(answer, signal) : answer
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
  signal?: AbortSignal
}

/** A fetch that leaves the web view on a phone. There the answer comes whole, not streamed. */
export async function nativeFetch(
  url: string,
  options: NativeFetchOptions = {},
): Promise<NativeFetchResponse> {
  const http = phoneHttp()
  if (!http) return fetch(url, options)

  const { method = 'POST', headers, body, signal } = options
  const data = body === undefined ? undefined : (parseJson(body) ?? body)
  const answer = await requestNatively(http, { method, url, headers, body: data, signal })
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
