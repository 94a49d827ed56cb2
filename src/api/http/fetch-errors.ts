import { isRecord } from '@/foundation/values/json-values'

/** For example "TypeError: Failed to fetch". */
function errorNameAndMessage(error: unknown): string {
  return error instanceof Error ? `${error.name}: ${error.message}` : `Error: ${String(error)}`
}

/** The same with the cause's code, for example "TypeError: fetch failed (ECONNREFUSED)". */
export function describeFetchError(error: unknown): string {
  const cause = error instanceof Error ? error.cause : undefined
  const code = typeof cause === 'object' && cause !== null && 'code' in cause ? cause.code : ''
  const text = errorNameAndMessage(error)
  return typeof code === 'string' && code ? `${text} (${code})` : text
}

/** The message alone; also understands the plain records that native plugins throw. */
export function errorMessageOrNetworkError(error: unknown): string {
  const message = error instanceof Error || isRecord(error) ? error.message : ''
  return typeof message === 'string' && message ? message : 'Network error'
}

export function isAbort(error: unknown, signal?: AbortSignal): boolean {
  return signal?.aborted === true || (error instanceof Error && error.name === 'AbortError')
}
