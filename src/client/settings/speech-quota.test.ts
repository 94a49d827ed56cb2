import { expect, it, vi } from 'vitest'
import type { AsrQuota } from '@/api/speech/speech-credentials'
import { type AuthState, SIGNED_OUT } from '../account/auth-records'
import { speechQuotaMembers } from './speech-quota'

const quota: AsrQuota = {
  ...{ enabled: true, configured: true, used: 9, limit: 10, remaining: 1 },
  yearMonth: '2026-01',
}

it('counts dictations until the server tells their number', () => {
  const client = {
    authState: { ...SIGNED_OUT, accessToken: 't', asr: quota } as AuthState,
    getServerUrl: () => 'http://server',
    _changeAuth: vi.fn((changes: Partial<AuthState>) => {
      client.authState = { ...client.authState, ...changes }
    }),
  }
  const speech = speechQuotaMembers(client)
  expect(speech.isAsrQuotaExceeded()).toBe(false)
  speech.noteAsrCredentialIssued()
  expect(speech.getAsrStatus()).toMatchObject({ used: 10, remaining: 0 })
  expect(speech.isAsrQuotaExceeded()).toBe(true)

  speech.setAsrStatus({ ...quota, used: 10, remaining: 0 })
  expect(client._changeAuth).toHaveBeenCalledTimes(1)
  speech.noteAsrCredentialIssued({ ...quota, enabled: false })
  expect(speech.isAsrFeatureAvailable()).toBe(false)
  expect(speech.getAsrCredentialAuth()).toBeNull()
})
