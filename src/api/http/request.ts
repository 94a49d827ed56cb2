import { parseJson } from '@/foundation/values/json-values'
import { type NativeHttp, phoneHttp } from '@/platform/host'
import { headerIn, type PlainHeaders } from './client-headers'
import { describeFetchError, errorMessageOrNetworkError, isAbort } from './fetch-errors'
import {
  type HttpResult,
  isSuccessStatus,
  makeHttpResult,
  NOT_JSON_ERROR,
  noAnswer,
  resultOfBody,
} from './http-result'
import { requestNatively } from './native-http'

export type Method = 'GET' | 'POST' | 'PATCH' | 'PUT' | 'DELETE'

export interface HttpRequest {
  /** GET when absent. */
  method?: Method
  url: string
  headers?: PlainHeaders
  /** A form goes out as it is, anything else as JSON. */
  body?: unknown
  signal?: AbortSignal
  /** For the answer to begin: its body may take longer. 15 s for a GET, else none. */
  timeLimitMs?: number
  /**
   * Sent by the web view on phones too, and never answered from its store, as all that is changed by
   * PUT or deleted. Else a phone's system sends it, which no cross-origin rules hold back.
   */
  byPage?: boolean
  /** A good answer may come without content; what is sent by the page may always. */
  mayBeEmpty?: boolean
  /** How to tell of a broken connection. A phone's system has words of its own. */
  describeFailure?: (error: unknown) => string
}

const GET_TIME_LIMIT_MS = 15_000

/** Every request to the server's JSON interface. Never throws. */
export function request(wanted: HttpRequest): Promise<HttpResult> {
  const { method = 'GET', byPage = method === 'PUT' || method === 'DELETE' } = wanted
  const { timeLimitMs = method === 'GET' ? GET_TIME_LIMIT_MS : undefined } = wanted
  if (byPage) return fetchJson({ ...wanted, timeLimitMs, mayBeEmpty: true }, 'no-store')
  const headers = method === 'GET' ? wanted.headers : withJsonContentType(wanted.headers)
  const http = phoneHttp()
  if (http) return requestByPhone(http, { ...wanted, headers })
  return fetchJson({ ...wanted, headers, timeLimitMs })
}

/** For areas whose calls throw when no answer of the server came back. */
export async function fetchAnswer(wanted: HttpRequest): Promise<HttpResult> {
  const describeFailure = errorMessageOrNetworkError
  const result = await request({ byPage: true, describeFailure, ...wanted })
  if (result.status === 0) throw new Error(result.error)
  return result
}

async function requestByPhone(http: NativeHttp, wanted: HttpRequest): Promise<HttpResult> {
  const { signal, mayBeEmpty } = wanted
  try {
    const { status, data } = await requestNatively(http, wanted)
    return mayBeEmpty ? resultOfBody(status, data ?? '', true) : resultOfPhone(status, data)
  } catch (error) {
    return noAnswer(isAbort(error, signal) ? 'Aborted' : errorMessageOrNetworkError(error))
  }
}

/** A phone's system has read the answer already if its server declared JSON. */
function resultOfPhone(status: number, answer: unknown): HttpResult {
  const isEmptyText = typeof answer === 'string' && !answer.trim()
  const body = isEmptyText ? null : (answer ?? null)
  const data = typeof body === 'string' ? parseJson(body) : body
  if (data === undefined) return noAnswer(NOT_JSON_ERROR)
  const ok = isSuccessStatus(status)
  if (ok && (typeof data !== 'object' || data === null)) {
    return noAnswer('Network error: invalid JSON payload.')
  }
  return makeHttpResult(status, ok, data)
}

async function fetchJson(wanted: HttpRequest, cache?: RequestCache): Promise<HttpResult> {
  const { method, url, headers, body, signal, timeLimitMs, mayBeEmpty } = wanted
  const { describeFailure = describeFetchError } = wanted
  const timeout = timeLimitMs === undefined ? null : createRequestTimeout(signal, timeLimitMs)
  try {
    const response = await fetch(url, {
      method,
      headers,
      cache,
      signal: timeout?.signal ?? signal,
      body: body instanceof FormData ? body : JSON.stringify(body),
    })
    timeout?.headersArrived()
    return resultOfBody(response.status, await readBody(response, signal), mayBeEmpty)
  } catch (error) {
    if (timeout?.timedOut() && !signal?.aborted) {
      return noAnswer('Network error: request timed out.')
    }
    return noAnswer(isAbort(error, signal) ? 'Aborted' : describeFailure(error))
  } finally {
    timeout?.dispose()
  }
}

/** Null when the connection broke inside the body; only the caller's abort throws. */
async function readBody(response: Response, signal?: AbortSignal): Promise<string | null> {
  try {
    return await response.text()
  } catch (error) {
    if (signal?.aborted) throw error
    return null
  }
}

/** A caller's own content type wins. */
function withJsonContentType(headers: PlainHeaders = {}): PlainHeaders {
  const hasOwn = headerIn(headers, 'Content-Type') !== null
  return hasOwn ? headers : { 'Content-Type': 'application/json', ...headers }
}

interface RequestTimeout {
  signal: AbortSignal
  timedOut(): boolean
  /** Ends the limit: a long body may take its time. */
  headersArrived(): void
  dispose(): void
}

/** An abort signal that fires with the caller's, or when no answer begins within the limit. */
function createRequestTimeout(
  callerSignal: AbortSignal | undefined,
  limitMs: number,
): RequestTimeout {
  const controller = new AbortController()
  const abortWithCaller = () => controller.abort(callerSignal?.reason)
  if (callerSignal?.aborted) abortWithCaller()
  else callerSignal?.addEventListener('abort', abortWithCaller, { once: true })

  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    controller.abort(new DOMException('Request timed out', 'TimeoutError'))
  }, limitMs)

  return {
    signal: controller.signal,
    timedOut: () => timedOut,
    headersArrived: () => clearTimeout(timer),
    dispose() {
      clearTimeout(timer)
      callerSignal?.removeEventListener('abort', abortWithCaller)
    },
  }
}
