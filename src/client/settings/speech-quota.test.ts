import { expect, it, vi } from 'vitest'
import type { AsrQuota } from '@/api/speech-credentials'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { Account } from '../account/account'
import { SIGNED_OUT } from '../account/auth-records'
import { speechQuotaMembers } from './speech-quota'

const quota: AsrQuota = {
  ...{ enabled: true, configured: true, used: 9, limit: 10, remaining: 1 },
  yearMonth: '2026-01',
}

it('counts dictations until the server tells their number', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  setHost(createMemoryHost())
  const account = new Account(await loadCredentials(getHost().credentials))
  account.replace({ ...SIGNED_OUT, accessToken: 't', asr: quota })
  const speech = speechQuotaMembers(account)
  const told = vi.fn()
  account.onChange(told)
  expect(speech.isAsrQuotaExceeded()).toBe(false)
  speech.noteAsrCredentialIssued()
  expect(speech.getAsrStatus()).toMatchObject({ used: 10, remaining: 0 })
  expect(speech.isAsrQuotaExceeded()).toBe(true)

  speech.setAsrStatus({ ...quota, used: 10, remaining: 0 })
  expect(told).toHaveBeenCalledTimes(1)
  speech.noteAsrCredentialIssued({ ...quota, enabled: false })
  expect(speech.isAsrFeatureAvailable()).toBe(false)
  expect(speech.getAsrCredentialAuth()).toBeNull()
})
