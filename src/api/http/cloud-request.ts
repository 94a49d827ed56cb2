import { asPlainObject, asText, type JsonObject } from '@/foundation/values/json-values'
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

/** A call to the server failed; each area of its interface has a kind of its own. */
export abstract class ApiCallError extends Error {
  constructor(
    message: string,
    /** 0 when there was no answer, or one of the wrong shape. */
    readonly status: number,
    /** The server's code for the reason. */
    readonly code?: string,
  ) {
    super(message)
  }
}

type ErrorKind = new (message: string, status: number, code?: string) => ApiCallError

/** The object that a good answer holds, empty when it holds none. A failure is thrown. */
export function answerOrThrow(result: HttpResult, Kind: ErrorKind): JsonObject {
  const answer = asPlainObject(result.data) ?? {}
  if (result.ok) return answer
  throw new Kind(result.error, result.status, asText(answer.code))
}
