/*
 * Checks by challenge and response that a phone knows a computer's password. A check without a
 * proof is refused with a fresh challenge; the phone derives the key from it and answers with an
 * HMAC, which check compares with its own. Open challenges, wrong tries and the lock are kept in
 * memory and shared by all phones that ask.
 */
import { createHmac, pbkdf2, randomUUID, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { base64UrlEncode, harnessProofMessage } from '@/computer/link/access-proof'
import { asPlainObject, asText } from '@/foundation/values/json-values'
import { HostRefusal } from './host/host-refusal'

const ITERATIONS = 600_000
const CHALLENGE_LIFE_MS = 120_000
const TRIES = 5
const LOCKED_MS = 60_000

/** Checks that a phone's user knows the password of a computer, which never hears it. */
export class AccessPassword {
  private readonly salt: Buffer
  /**
   * A promise, as the many rounds take a while: the derivation starts once, and each check awaits
   * the same result.
   */
  private readonly key: Promise<Buffer>
  private readonly challenges = new Map<string, { nonce: string; until: number }>()
  private wrongTries = 0
  private lockedUntil = 0

  constructor(
    private readonly computerId: string,
    password: string,
    /** The same password keeps its salt, so that phones needn't ask for it after a restart. */
    saltKey: Buffer,
  ) {
    // An accented letter can arrive as one code point or as two; NFC makes both give the same salt
    // and key.
    const typed = password.normalize('NFC')
    this.salt = createHmac('sha256', saltKey)
      .update(`${computerId}\n${typed}`)
      .digest()
      .subarray(0, 16)
    this.key = promisify(pbkdf2)(typed, this.salt, ITERATIONS, 32, 'sha256')
  }

  async check(proof: unknown, phoneId: string): Promise<void> {
    const lockedMs = this.lockedUntil - Date.now()
    if (lockedMs > 0) {
      // Rounded up, so that a phone that waits this long doesn't come too early: 1500 ms give 2 s.
      throw new HostRefusal('password_locked', { retryAfterSec: Math.ceil(lockedMs / 1000) })
    }
    const given = asPlainObject(proof)
    if (!given) throw new HostRefusal('password_required', { challenge: this.challenge() })

    const id = asText(given.challengeId) ?? ''
    const asked = this.challenges.get(id)
    // Taken out before the answer is judged and before the first await, so a challenge serves one
    // try even if two proofs arrive together.
    this.challenges.delete(id)
    if (!asked || asked.until < Date.now()) throw new HostRefusal('password_challenge_expired')

    const message = harnessProofMessage(this.computerId, phoneId, asked.nonce)
    const expected = createHmac('sha256', await this.key)
      .update(message)
      .digest()
    const response = Buffer.from(asText(given.response) ?? '', 'base64url')
    // timingSafeEqual throws if the lengths differ, so they are compared first.
    if (response.length === expected.length && timingSafeEqual(response, expected)) {
      this.wrongTries = 0
      return
    }
    this.wrongTries += 1
    if (this.wrongTries >= TRIES) {
      // The count starts afresh, so five more tries are open after the lock.
      this.wrongTries = 0
      this.lockedUntil = Date.now() + LOCKED_MS
    }
    throw new HostRefusal('password_invalid')
  }

  private challenge() {
    const challengeId = randomUUID()
    const nonce = randomUUID()
    this.challenges.set(challengeId, { nonce, until: Date.now() + CHALLENGE_LIFE_MS })
    return {
      kdf: 'pbkdf2-sha256',
      iterations: ITERATIONS,
      salt: base64UrlEncode(this.salt),
      challengeId,
      nonce,
    }
  }
}
