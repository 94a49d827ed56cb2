import { randomInt } from 'node:crypto'
import { ApiError } from '../core/api-error'

const LIFETIME_MS = 5 * 60_000
const PAUSE_MS = 60_000
const MAX_WRONG_GUESSES = 5

export type SmsPurpose = 'login' | 'register'

interface SentCode {
  code: string
  sentAt: number
  wrongGuesses: number
}

/** One-time codes for phones. There is no SMS here: they appear on the console. */
export class SmsCodes {
  private readonly sent = new Map<string, SentCode>()

  send(phone: string, purpose: SmsPurpose): void {
    const key = keyOf(phone, purpose)
    const earlier = this.sent.get(key)
    if (earlier && Date.now() - earlier.sentAt < PAUSE_MS) {
      throw new ApiError(429, 'Wait a minute before you ask for another code', 'SMS_RATE_LIMITED')
    }
    const code = String(randomInt(1_000_000)).padStart(6, '0')
    this.sent.set(key, { code, sentAt: Date.now(), wrongGuesses: 0 })
    console.log(`SMS to ${phone}: your Orbel code is ${code}`)
  }

  /** Whether this is the code that the phone got last. Nobody may guess for long. */
  isRight(phone: string, purpose: SmsPurpose, code: string): boolean {
    const sent = this.sent.get(keyOf(phone, purpose))
    if (!sent || Date.now() - sent.sentAt > LIFETIME_MS || sent.wrongGuesses >= MAX_WRONG_GUESSES) {
      return false
    }
    if (sent.code === code.trim()) return true
    sent.wrongGuesses += 1
    return false
  }

  /** Each code opens once. */
  spend(phone: string, purpose: SmsPurpose): void {
    this.sent.delete(keyOf(phone, purpose))
  }
}

const keyOf = (phone: string, purpose: SmsPurpose) => `${purpose} ${phone}`
