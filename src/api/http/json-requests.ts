import { headerIn, type PlainHeaders } from './client-headers'
import {
  describeFetchError,
  errorMessageOrNetworkError,
  errorNameAndMessage,
  isAbort,
} from './fetch-errors'
import { type HttpResult, noAnswer, resultOfBody } from './http-result'

/** Carries requests in place of fetch; a call that resolves to nothing goes through fetch. */
export interface JsonTransport {
  postJson(url: string, body: unknown, headers: PlainHeaders): Promise<HttpResult | undefined>
  getJson(url: string, headers: PlainHeaders): Promise<HttpResult | undefined>
  patchJson(url: string, body: unknown, headers: PlainHeaders): Promise<HttpResult | undefined>
}

const HTTP_GET_TIMEOUT_MS = 15_000

let transport: JsonTransport | null = null

export function setJsonTransport(next: JsonTransport | null): void {
  transport = next
}

interface FetchedRequest extends Omit<RequestInit, 'body' | 'headers'> {
  headers: PlainHeaders
  /** A form goes out as it is, anything else as JSON. */
  body?: unknown
  emptyAnswer: 'allowed' | 'refused'
  /** For the answer to begin: its body may take longer. */
  timeLimitMs?: number
  describeFailure?: (error: unknown) => string
}

/** Every JSON request that the web view sends. Never throws. */
export async function fetchJson(url: string, request: FetchedRequest): Promise<HttpResult> {
  const { body, emptyAnswer, timeLimitMs, describeFailure = describeFetchError, ...rest } = request
  const signal = request.signal ?? undefined
  const timeout = timeLimitMs === undefined ? null : createRequestTimeout(signal, timeLimitMs)
  try {
    const response = await fetch(url, {
      ...rest,
      signal: timeout?.signal ?? signal,
      body: body instanceof FormData ? body : JSON.stringify(body),
    })
    timeout?.headersArrived()
    return resultOfBody(response.status, await readBody(response, signal), emptyAnswer)
  } catch (error) {
    if (timeout?.timedOut() && !signal?.aborted) {
      return noAnswer('Network error: request timed out.')
    }
    return noAnswer(isAbort(error, signal) ? 'Aborted' : describeFailure(error))
  } finally {
    timeout?.dispose()
  }
}

/** For areas whose calls throw when no answer of the server came back. */
export async function fetchAnswer(
  url: string,
  request: Omit<FetchedRequest, 'emptyAnswer'>,
): Promise<HttpResult> {
  const result = await fetchJson(url, {
    cache: 'no-store',
    emptyAnswer: 'allowed',
    describeFailure: errorMessageOrNetworkError,
    ...request,
  })
  if (result.status === 0) throw new Error(result.error)
  return result
}

export async function httpPostJson(
  url: string,
  body: unknown,
  headers: PlainHeaders,
  signal?: AbortSignal,
): Promise<HttpResult> {
  const request = { method: 'POST', headers: withJsonContentType(headers), body, signal }
  const carried = await transport?.postJson(url, body, headers)
  return carried ?? fetchJson(url, { ...request, emptyAnswer: 'refused' })
}

export async function httpPatchJson(
  url: string,
  body: unknown,
  headers: PlainHeaders,
  signal?: AbortSignal,
): Promise<HttpResult> {
  const request = { method: 'PATCH', headers: withJsonContentType(headers), body, signal }
  const carried = await transport?.patchJson(url, body, headers)
  return carried ?? fetchJson(url, { ...request, emptyAnswer: 'refused' })
}

export async function httpGetJson(
  url: string,
  headers: PlainHeaders,
  signal?: AbortSignal,
  timeLimitMs = HTTP_GET_TIMEOUT_MS,
): Promise<HttpResult> {
  const carried = await transport?.getJson(url, headers)
  return carried ?? fetchJson(url, { headers, signal, timeLimitMs, emptyAnswer: 'refused' })
}

/**
 * Always sends through the web view, whatever the transport. Callers name the content type of a body
 * themselves. An empty answer is fine: these requests change or delete.
 */
export function httpSendJson(
  method: string,
  url: string,
  headers: PlainHeaders,
  body?: unknown,
  describeFailure: (error: unknown) => string = errorNameAndMessage,
): Promise<HttpResult> {
  const request = { method, headers, body, describeFailure, cache: 'no-store' as const }
  return fetchJson(url, { ...request, emptyAnswer: 'allowed' })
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
export function withJsonContentType(headers: PlainHeaders): PlainHeaders {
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
