import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import { secretMembers } from './secrets'

afterEach(() => vi.unstubAllGlobals())

test('without an account there is an answer and no request', async () => {
  const sent = answerFetch()
  const members = secretMembers({ cloudAuth: () => null })
  expect(await members.fetchSecretPasteWarning()).toBeNull()
  expect(await members.recordSecretPasteDecision({ decision: 'send' })).toBeNull()
  expect(await members.cloudSecrets({ op: 'overview' })).toMatchObject({ code: 'NOT_SIGNED_IN' })
  expect(sent).toEqual([])
})
