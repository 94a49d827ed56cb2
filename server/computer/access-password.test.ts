/*
 * Goes through the password check as a phone does: asks without a proof, takes the challenge out
 * of the refusal, derives the key and answers. Only Date is faked, so the tests can skip over
 * lifetimes and locks while the key derivation runs as usual.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  deriveHarnessAccessKey,
  type HarnessPasswordChallenge,
  harnessProofResponse,
} from '@/computer/link/access-proof'
import { AccessPassword } from './access-password'

const MINUTE = 60_000
let password: AccessPassword

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  password = new AccessPassword('studio', 'sesame', Buffer.alloc(32))
})
afterEach(() => vi.useRealTimers())

/** "open", or the code of the refusal. */
const check = (proof?: object) =>
  password.check(proof, 'phone').then(
    () => 'open',
    (refusal) => refusal.code,
  )

/**
 * Nothing here judges the typed password, so a wrong one also gives a well-formed proof, which
 * only check turns down.
 */
async function prove(typed: string) {
  const refusal = await password.check(undefined, 'phone').catch((error) => error)
  const challenge: HarnessPasswordChallenge = refusal.details.challenge
  const key = await deriveHarnessAccessKey(typed, challenge)
  const response = await harnessProofResponse(key, 'studio', 'phone', challenge.nonce)
  return { challengeId: challenge.challengeId, response }
}

test('a proof opens the computer once, and not for long', async () => {
  const proof = await prove('sesame')
  expect([await check(proof), await check(proof)]).toEqual(['open', 'password_challenge_expired'])
  const late = await prove('sesame')
  // Just past the two minutes that a challenge lives.
  vi.setSystemTime(Date.now() + 2.1 * MINUTE)
  expect(await check(late)).toBe('password_challenge_expired')
})

test('whoever guesses has to wait', async () => {
  const right = await prove('sesame')
  // The fifth wrong proof still hears password_invalid; it sets the lock that the next check runs
  // into.
  for (let count = 0; count < 5; count++) {
    expect(await check(await prove('guess'))).toBe('password_invalid')
  }
  // A locked check doesn't use up the challenge, so the same proof opens the computer 1.1 minutes
  // later.
  expect(await check(right)).toBe('password_locked')
  vi.setSystemTime(Date.now() + 1.1 * MINUTE)
  expect(await check(right)).toBe('open')
})
