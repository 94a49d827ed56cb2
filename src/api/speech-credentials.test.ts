import { afterEach, describe, expect, it, vi } from 'vitest'
import { type Host, setHost } from '@/platform/host'
import {
  AsrQuotaExceededError,
  fetchAsrCredentialNative,
  isAsrAvailable,
  isAsrQuotaExhausted,
  normalizeAsrQuota,
  postAsrCredential,
} from './speech-credentials'

const auth = { webUrl: 'https://server//', accessToken: 'token', headers: { 'X-Device': 'phone' } }
const good = { url: ' wss://speech/?signature ', voiceId: 'v', asr: { limit: 100, used: 20 } }

afterEach(() => vi.unstubAllGlobals())

function ask(form: 'browser' | 'phone', status: number, body: string) {
  if (form === 'browser') {
    vi.stubGlobal('fetch', async () => new Response(body, { status }))
    return postAsrCredential(auth)
  }
  const request = async () => ({ status, headers: {}, data: body })
  setHost({ http: { request } } as unknown as Host)
  return fetchAsrCredentialNative(auth)
}

describe.each(['browser', 'phone'] as const)('asked for in the form of the %s', (form) => {
  it('gives the signed address and what is left of the quota', async () => {
    expect(await ask(form, 200, JSON.stringify(good))).toEqual({
      url: 'wss://speech/?signature',
      voiceId: 'v',
      expiresAt: 0,
      asr: expect.objectContaining({ remaining: 80 }),
    })
  })

  it.each([
    [429, '', 'ASR monthly quota exceeded', null],
    [500, '{"code":"ASR_QUOTA_EXCEEDED","message":"Used up","asr":{}}', 'Used up', { limit: 0 }],
  ])('reports a spent quota answered with %i', async (status, body, message, asr) => {
    const error = await ask(form, status, body).catch((reason: unknown) => reason)
    expect(error).toBeInstanceOf(AsrQuotaExceededError)
    expect(error).toMatchObject({ message, asr })
  })

  it('reports other failures with their text or status', async () => {
    await expect(ask(form, 403, '{"error":"No"}')).rejects.toThrow('No')
    await expect(ask(form, 502, '<html>')).rejects.toThrow('ASR credential failed (502)')
  })

  it('takes an unencrypted address on this device only, and none without a voice id', async () => {
    const local = await ask(form, 200, JSON.stringify({ ...good, url: 'ws://localhost:8787/' }))
    expect(local.url).toBe('ws://localhost:8787/')
    const unencrypted = ask(form, 200, JSON.stringify({ ...good, url: 'ws://localhost.example/' }))
    await expect(unencrypted).rejects.toThrow(
      form === 'browser' ? 'missing signed wss url' : 'ASR credential response invalid',
    )
    const voiceless = ask(form, 200, JSON.stringify({ ...good, voiceId: ' ' }))
    await expect(voiceless).rejects.toThrow(
      form === 'browser' ? 'missing voiceId' : 'ASR credential response invalid',
    )
  })
})

it.each([
  [{ configured: true, enabled: true, limit: 100, used: 120 }, true, true],
  [{ configured: true, enabled: true, limit: 100, used: 99.5 }, true, false],
  [{ configured: true, enabled: true }, true, true],
  [{ configured: true, enabled: false, limit: 0 }, false, false],
  [null, false, false],
])('%j is available: %s, exhausted: %s', (value, available, exhausted) => {
  const quota = normalizeAsrQuota(value)
  expect([isAsrAvailable(quota), isAsrQuotaExhausted(quota)]).toEqual([available, exhausted])
})
