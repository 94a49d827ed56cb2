import { isRecord, parseJson } from '@/foundation/values/json-values'
import { jitteredBackoffMs } from './http/backoff'
import { serverSocketUrl } from './http/server-url'

const HARNESS_FRAME_VERSION = 1

/** One message on the link to the agent host on the user's computer. */
export interface HarnessFrame {
  v: typeof HARNESS_FRAME_VERSION
  /** Ties an answer to its request. */
  id?: string
  type: string
  ts: string
  payload?: unknown
}

export interface HarnessErrorPayload {
  code: string
  message: string
}

/** Relays from this version on take the sign-in in the first frame instead of the address. */
export const HARNESS_FIRST_FRAME_AUTH_VERSION = '0.30.1'

export function makeHarnessFrame(type: string, payload?: unknown, id?: string): HarnessFrame {
  return {
    v: HARNESS_FRAME_VERSION,
    ...(id && { id }),
    type,
    ts: new Date().toISOString(),
    ...(payload !== undefined && { payload }),
  }
}

/** Null when the text is no frame of this version. */
export function parseHarnessFrame(text: string): HarnessFrame | null {
  const frame = parseJson(text)
  return isHarnessFrame(frame) ? frame : null
}

function isHarnessFrame(value: unknown): value is HarnessFrame {
  return isRecord(value) && value.v === HARNESS_FRAME_VERSION && typeof value.type === 'string'
}

export function isHarnessErrorPayload(value: unknown): value is HarnessErrorPayload {
  return isRecord(value) && typeof value.code === 'string' && typeof value.message === 'string'
}

export function harnessConnectUrl(webUrl: string): string {
  return serverSocketUrl(webUrl, '/harness/v1/connect').href
}

export function withDeviceIdQuery(url: string, deviceId: string): string {
  return withQuery(url, { device_id: deviceId })
}

/** For relays that read the sign-in from the address. */
export function withQueryAuth(url: string, accessToken: string, deviceId: string): string {
  return withQuery(url, { access_token: accessToken, device_id: deviceId })
}

function withQuery(url: string, parameters: Record<string, string>): string {
  const result = new URL(url)
  for (const [name, value] of Object.entries(parameters)) result.searchParams.set(name, value)
  return result.href
}

export function harnessBackoffMs(attempt: number): number {
  return jitteredBackoffMs(attempt, 2000, 60_000)
}
