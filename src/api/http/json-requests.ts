import { describeFetchError, errorNameAndMessage, isAbort } from './fetch-errors'
import { type HttpResult, noAnswer, resultOfBody } from './http-result'
import { headerIn, type PlainHeaders } from './plain-headers'
import { createRequestTimeout } from './request-timeout'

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

export async function httpPostJson(
  url: string,
  body: unknown,
  headers: PlainHeaders,
  signal?: AbortSignal,
): Promise<HttpResult> {
  const carried = await transport?.postJson(url, body, headers)
  return carried ?? sendBodyByFetch('POST', url, body, headers, signal)
}

export async function httpPatchJson(
  url: string,
  body: unknown,
  headers: PlainHeaders,
  signal?: AbortSignal,
): Promise<HttpResult> {
  const carried = await transport?.patchJson(url, body, headers)
  return carried ?? sendBodyByFetch('PATCH', url, body, headers, signal)
}

async function sendBodyByFetch(
  method: string,
  url: string,
  body: unknown,
  headers: PlainHeaders,
  signal?: AbortSignal,
): Promise<HttpResult> {
  try {
    const response = await fetch(url, {
      method,
      headers: withJsonContentType(headers),
      body: JSON.stringify(body),
      signal,
    })
    return resultOfBody(response.status, await readBody(response, signal), 'refused')
  } catch (error) {
    return noAnswer(isAbort(error, signal) ? 'Aborted' : describeFetchError(error))
  }
}

/** The limit covers the wait for the answer to begin, not the reading of its body. */
export async function httpGetJson(
  url: string,
  headers: PlainHeaders,
  signal?: AbortSignal,
  timeLimitMs = HTTP_GET_TIMEOUT_MS,
): Promise<HttpResult> {
  const carried = await transport?.getJson(url, headers)
  if (carried) return carried

  const timeout = createRequestTimeout(signal, timeLimitMs)
  try {
    const response = await fetch(url, {
      method: 'GET',
      headers: { ...headers },
      signal: timeout.signal,
    })
    timeout.headersArrived()
    return resultOfBody(response.status, await readBody(response, signal), 'refused')
  } catch (error) {
    if (timeout.timedOut() && !signal?.aborted) {
      return noAnswer('Network error: request timed out.')
    }
    return noAnswer(isAbort(error, signal) ? 'Aborted' : describeFetchError(error))
  } finally {
    timeout.dispose()
  }
}

/**
 * Always sends through the web view, whatever the transport. Callers name the content type of a body
 * themselves. An empty answer is fine: these requests change or delete.
 */
export async function httpSendJson(
  method: string,
  url: string,
  headers: PlainHeaders,
  body?: unknown,
  describeFailure: (error: unknown) => string = errorNameAndMessage,
): Promise<HttpResult> {
  try {
    const response = await fetch(url, {
      method,
      headers,
      cache: 'no-store',
      body: body === undefined ? undefined : JSON.stringify(body),
    })
    return resultOfBody(response.status, await readBody(response), 'allowed')
  } catch (error) {
    return noAnswer(describeFailure(error))
  }
}

/** Null when the connection broke inside the body; only the caller's abort throws. */
export async function readBody(response: Response, signal?: AbortSignal): Promise<string | null> {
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
