import { parseJson } from '@/foundation/values/json-values'
import { getHost, type NativeHttp } from '@/platform/host'
import type { PlainHeaders } from './client-headers'
import { errorMessageOrNetworkError } from './fetch-errors'
import {
  type HttpResult,
  isSuccessStatus,
  makeHttpResult,
  NOT_JSON_ERROR,
  noAnswer,
} from './http-result'
import { type JsonTransport, setJsonTransport, withJsonContentType } from './json-requests'
import { requestNatively } from './native-http'

/** Start-up calls this before the first request. In a browser, requests stay with fetch. */
export function installNativeJsonTransport(): void {
  const http = getHost().http
  if (http) setJsonTransport(nativeJsonTransport(http))
}

function nativeJsonTransport(http: NativeHttp): JsonTransport {
  const send = async (method: string, url: string, headers: PlainHeaders, body?: unknown) => {
    try {
      const answer = await requestNatively(http, method, url, headers, body)
      return normalizeNativeHttpResponse(answer.status, answer.data)
    } catch (error) {
      return noAnswer(errorMessageOrNetworkError(error))
    }
  }
  return {
    getJson: (url, headers) => send('GET', url, { ...headers }),
    postJson: (url, body, headers) => send('POST', url, withJsonContentType(headers), body),
    patchJson: (url, body, headers) => send('PATCH', url, withJsonContentType(headers), body),
  }
}

function normalizeNativeHttpResponse(status: number, rawData: unknown): HttpResult {
  const isEmptyText = typeof rawData === 'string' && !rawData.trim()
  const body = isEmptyText ? null : (rawData ?? null)
  const data = typeof body === 'string' ? parseJson(body) : body
  if (data === undefined) return noAnswer(NOT_JSON_ERROR)
  const ok = isSuccessStatus(status)
  if (ok && (typeof data !== 'object' || data === null)) {
    return noAnswer('Network error: invalid JSON payload.')
  }
  return makeHttpResult(status, ok, data)
}
