/*
 * Repeats a bind request until it succeeds, the user gives up, the rounds run out or a failure
 * comes that can't be answered here. The first request carries no proof. When the computer answers
 * with a challenge, a key is looked up or derived from a typed password, and the next request
 * carries the response made with it. Key, typed password and notice live outside the loop because
 * each is set in one round and used in a later one.
 */
import type { HarnessFrame } from '@/api/harness-frames'
import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import { accessKeyCacheId, forgetHostAccessKeys, harnessAccessKeys } from './access-keys'
import {
  type Bytes,
  deriveHarnessAccessKey,
  type HarnessPasswordChallenge,
  harnessProofResponse,
  isPasswordChallenge,
} from './access-proof'
import { HarnessRequestError, LINK_TEXTS } from './harness-errors'
import type { HarnessPasswordPrompt } from './harness-records'

const HARNESS_BIND_MAX_ROUNDS = 20

interface BindOptions {
  computerId: string
  phoneId: string
  /** Sends one `host.bind`. */
  ask: (payload: unknown) => Promise<HarnessFrame>
  /** Rejects when the user gives up. */
  askPassword: (notice: HarnessPasswordPrompt['notice']) => Promise<string>
}

interface Proof {
  challengeId: string
  response: string
}

/** Binds a computer, and proves as often as it asks that the user knows its password. */
export async function bindWithProof(options: BindOptions): Promise<HarnessFrame> {
  const { computerId, phoneId, ask, askPassword } = options
  let proof: Proof | undefined
  // Goes into the shared cache only after a bind has succeeded, so a mistyped password leaves
  // nothing there.
  let key: { id: string; bytes: Bytes } | undefined
  let typed: string | undefined
  let notice: HarnessPasswordPrompt['notice'] = null
  let hasExpired = false

  async function keyFor(challenge: HarnessPasswordChallenge) {
    const id = accessKeyCacheId(computerId, challenge)
    // A password typed after a lock-out is newer than any key.
    if (typed === undefined) {
      const known = harnessAccessKeys.get(id) ?? (key?.id === id ? key.bytes : undefined)
      if (known) return { id, bytes: known }
    }
    const password = typed ?? (await askPassword(notice))
    // A typed password serves one challenge. If it was wrong, the next challenge has to prompt
    // again.
    typed = undefined
    notice = null
    return { id, bytes: await deriveHarnessAccessKey(password, challenge) }
  }

  for (let round = 0; round < HARNESS_BIND_MAX_ROUNDS; round++) {
    try {
      const answer = await ask({ deviceId: computerId, ...(proof && { proof }) })
      if (key) harnessAccessKeys.set(key.id, key.bytes)
      return answer
    } catch (error) {
      if (!(error instanceof HarnessRequestError)) throw error
      // The proof belongs to the challenge just answered, so the next request goes out without it.
      proof = undefined
      const told: JsonObject = isRecord(error.payload) ? error.payload : {}
      if (error.code === 'password_required' && isPasswordChallenge(told.challenge)) {
        const { challengeId, nonce } = told.challenge
        key = await keyFor(told.challenge)
        proof = {
          challengeId,
          response: await harnessProofResponse(key.bytes, computerId, phoneId, nonce),
        }
      } else if (error.code === 'password_invalid') {
        // With the cached and the local key both gone, the next challenge makes keyFor prompt, now
        // with the invalid notice.
        forgetHostAccessKeys(computerId)
        key = undefined
        notice = { kind: 'invalid' }
      } else if (error.code === 'password_challenge_expired' && !hasExpired) {
        // The key is kept, so a fresh challenge with the same cache id needs no prompt. A second
        // expiry is thrown.
        hasExpired = true
      } else if (error.code === 'password_locked') {
        const retryAfterSec = typeof told.retryAfterSec === 'number' ? told.retryAfterSec : 60
        typed = await askPassword({ kind: 'locked', retryAfterSec })
      } else throw error
    }
  }
  throw new Error(LINK_TEXTS.notCompleted)
}
