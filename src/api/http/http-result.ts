import { isRecord, parseJson } from '@/foundation/values/json-values'

const AUTH_FAILURE_CODES = [
  'AUTH_MISSING',
  'AUTH_INVALID',
  'AUTH_EXPIRED',
  'AUTH_INACTIVE',
  'CLIENT_VERSION_BLOCKED',
] as const

/** The server no longer accepts this sign-in. */
export interface AuthFailure {
  code: (typeof AUTH_FAILURE_CODES)[number]
  message?: string
}

/**
 * What every request to the server's JSON interface comes back with; none of them throws.
 * Status 0: there was no usable answer.
 */
export type HttpResult =
  | { status: number; ok: true; data: unknown; error?: undefined; authFailure: null }
  | { status: number; ok: false; data: unknown; error: string; authFailure: AuthFailure | null }

/** Other modules recognise a failure by words of this text. */
export const NOT_JSON_ERROR = 'Network error: non-JSON response (possible captive portal or proxy).'

export const isSuccessStatus = (status: number) => status >= 200 && status < 300

export function makeHttpResult(
  status: number,
  ok: boolean,
  data: unknown,
  error = serverErrorText(data) ?? `HTTP ${status}`,
): HttpResult {
  if (ok) return { status, ok, data, authFailure: null }
  return { status, ok, data, error, authFailure: extractAuthFailure(data) }
}

export function noAnswer(error: string): HttpResult {
  return makeHttpResult(0, false, null, error)
}

/**
 * Reads the body of an answer: text is parsed as JSON, null stands for a body that broke off.
 * A page that a proxy or a hotel's sign-in put in the server's place must never pass for success.
 */
export function resultOfBody(status: number, body: unknown, mayBeEmpty = false): HttpResult {
  const ok = isSuccessStatus(status)
  const data = typeof body === 'string' ? (parseJson(body) ?? null) : body
  const isUsable = typeof data === 'object' && data !== null
  const isAllowedEmpty = mayBeEmpty && typeof body === 'string' && !body.trim()
  if (ok && !isUsable && !isAllowedEmpty) return noAnswer(NOT_JSON_ERROR)
  return makeHttpResult(status, ok, data)
}

/** The server's own words about a failure, when it sent any. */
export function serverErrorText(data: unknown): string | undefined {
  const texts = isRecord(data) ? [data.error, data.message] : []
  return texts.find(isNonEmptyText)
}

export function extractAuthFailure(data: unknown): AuthFailure | null {
  if (!isRecord(data)) return null
  const code = AUTH_FAILURE_CODES.find((known) => known === data.code)
  if (!code) return null
  const message = [data.error, data.msg, data.message].find((text) => typeof text === 'string')
  return message === undefined ? { code } : { code, message }
}

const isNonEmptyText = (value: unknown): value is string =>
  typeof value === 'string' && value !== ''
