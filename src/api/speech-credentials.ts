import {
  asText,
  finiteNumber,
  isRecord,
  type JsonObject,
  parseJson,
  wholeCount,
} from '@/foundation/values/json-values'
import { phoneHttp } from '@/platform/host'
import { isSuccessStatus } from './http/http-result'
import { requestNatively } from './http/native-http'
import { joinServerUrl } from './http/server-url'

/** How much dictation the account has left this month. */
export interface AsrQuota {
  enabled: boolean
  configured: boolean
  used: number
  limit: number
  remaining: number
  yearMonth: string
}

export interface AsrCredential {
  /** Signed for one dictation. */
  url: string
  voiceId: string
  expiresAt: number
  engineModelType?: string
  asr?: AsrQuota
}

export class AsrQuotaExceededError extends Error {
  override readonly name = 'AsrQuotaExceededError'
  readonly code = 'ASR_QUOTA_EXCEEDED'

  constructor(
    message: string,
    readonly asr: AsrQuota | null,
  ) {
    super(message)
  }
}

export function normalizeAsrQuota(value: unknown): AsrQuota | null {
  if (!isRecord(value)) return null
  const used = wholeCount(value.used) ?? 0
  const limit = wholeCount(value.limit) ?? 0
  return {
    enabled: Boolean(value.enabled),
    configured: Boolean(value.configured),
    used,
    limit,
    remaining: wholeCount(value.remaining) ?? Math.max(0, limit - used),
    yearMonth: asText(value.yearMonth) ?? '',
  }
}

export function isAsrAvailable(quota: AsrQuota | null | undefined): boolean {
  return !!quota && quota.configured && quota.enabled
}

export function isAsrQuotaExhausted(quota: AsrQuota | null | undefined): boolean {
  return !!quota && isAsrAvailable(quota) && (quota.limit <= 0 || quota.remaining <= 0)
}

export interface AsrAuth {
  webUrl: string
  accessToken: string
  headers?: Record<string, string>
}

interface AsrOptions {
  engineModelType?: string
  voiceFormat?: number
}

export async function postAsrCredential(
  auth: AsrAuth,
  options: AsrOptions = {},
): Promise<AsrCredential> {
  const { url, headers, body } = credentialRequest(auth, options)
  const response = await fetch(url, {
    method: 'POST',
    headers,
    cache: 'no-store',
    body: JSON.stringify(body),
  })
  return readCredential(response.status, await response.text())
}

/** The same request sent by the phone's system; in a browser there is none, so fetch sends it. */
export async function fetchAsrCredentialNative(
  auth: AsrAuth,
  options: AsrOptions = {},
): Promise<AsrCredential> {
  const http = phoneHttp()
  if (!http) return postAsrCredential(auth, options)
  const { url, headers, body } = credentialRequest(auth, options)
  const answer = await requestNatively(http, { method: 'POST', url, headers, body })
  return readCredential(answer.status, answer.data, 'ASR credential response invalid')
}

function credentialRequest(auth: AsrAuth, { engineModelType, voiceFormat = 1 }: AsrOptions) {
  return {
    url: joinServerUrl(auth.webUrl, '/api/client/asr/realtime-credential'),
    headers: {
      Authorization: `Bearer ${auth.accessToken}`,
      'Content-Type': 'application/json',
      Accept: 'application/json',
      ...auth.headers,
    },
    body: { engineModelType, voiceFormat },
  }
}

/** `invalid` replaces the texts that say what a successful answer lacks. */
function readCredential(status: number, body: unknown, invalid?: string): AsrCredential {
  const parsed = typeof body === 'string' ? parseJson(body) : body
  const answer = isRecord(parsed) ? parsed : {}
  const asr = normalizeAsrQuota(answer.asr)
  if (!isSuccessStatus(status)) throw credentialFailure(status, answer, asr)

  const url = asText(answer.url)?.trim()
  const voiceId = asText(answer.voiceId)?.trim()
  if (!url || !isPrivateLine(url)) {
    throw new Error(invalid ?? 'ASR credential response missing signed wss url')
  }
  if (!voiceId) throw new Error(invalid ?? 'ASR credential response missing voiceId')

  const engineModelType = asText(answer.engineModelType)
  return {
    url,
    voiceId,
    expiresAt: finiteNumber(answer.expiresAt) ?? 0,
    ...(engineModelType && { engineModelType }),
    ...(asr && { asr }),
  }
}

/** Speech goes out encrypted, or does not leave this device. */
const isPrivateLine = (url: string) =>
  url.startsWith('wss://') || /^ws:\/\/(localhost|127\.0\.0\.1|\[::1\])[:/]/.test(url)

function credentialFailure(status: number, answer: JsonObject, asr: AsrQuota | null): Error {
  const text = asText(answer.error) || asText(answer.message)
  if (status === 429 || answer.code === 'ASR_QUOTA_EXCEEDED') {
    return new AsrQuotaExceededError(text || 'ASR monthly quota exceeded', asr)
  }
  return new Error(text || `ASR credential failed (${status})`)
}
