import type { JsonObject } from '@/foundation/values/json-values'

export interface MiniprogHostFailure {
  ok: false
  /** 0 when no answer came. */
  status: number
  error: string
  code?: string
  detail?: JsonObject
}

/** What every call to the mini-program service comes back with; none of them throws. */
export type MiniprogHostResponse<Data = unknown> = { ok: true; data: Data } | MiniprogHostFailure

export const MINIPROG_NOT_SIGNED_IN: MiniprogHostFailure = {
  ok: false,
  status: 401,
  code: 'AUTH_MISSING',
  error: 'Not signed in',
}

export const invalidArgument = (error: string): MiniprogHostFailure => ({
  ok: false,
  status: 400,
  code: 'INVALID_ARGUMENT',
  error,
})

export const miniprogNetworkFailure = (error: unknown): MiniprogHostFailure => ({
  ok: false,
  status: 0,
  code: 'NETWORK_ERROR',
  error: (error instanceof Error && error.message) || String(error),
})
