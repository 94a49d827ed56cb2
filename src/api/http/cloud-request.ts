import { asPlainObject, asText, type JsonObject } from '@/foundation/values/json-values'
import { type CloudAuth, cloudAuthHeaders, cloudJsonHeaders } from './client-headers'
import type { HttpResult } from './http-result'
import { type HttpRequest, type Method, request } from './request'
import { joinServerUrl } from './server-url'

/** One JSON request for the signed-in account. Never throws. */
export function requestCloud(
  auth: CloudAuth,
  method: Method,
  path: string,
  body?: object,
  options: Pick<HttpRequest, 'timeLimitMs' | 'describeFailure' | 'signal'> = {},
): Promise<HttpResult> {
  const url = joinServerUrl(auth.webUrl, path)
  const headers = body ? cloudJsonHeaders(auth) : cloudAuthHeaders(auth)
  return request({ method, url, headers, body, ...options })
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
