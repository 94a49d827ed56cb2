import { randomInt } from 'node:crypto'
import { ApiError } from '../core/api-error'

const LIFETIME_MS = 5 * 60_000
const PAUSE_MS = 60_000
const MAX_ATTEMPTS = 5

export type SmsPurpose = 'login' | 'register'

interface SentCode {
  code: string
  sentAt: number
  attempts: number
}

/** One-time codes for phones. There is no SMS here: they appear on the console. */
export class SmsCodes {
  private readonly sent = new Map<string, SentCode>()

  send(phone: string, purpose: SmsPurpose): void {
    const key = `${purpose} ${phone}`
    const earlier = this.sent.get(key)
    if (earlier && Date.now() - earlier.sentAt < PAUSE_MS) {
      throw new ApiError(429, 'Wait a minute before you ask for another code', 'SMS_RATE_LIMITED')
    }
    const code = String(randomInt(1_000_000)).padStart(6, '0')
    this.sent.set(key, { code, sentAt: Date.now(), attempts: 0 })
    console.log(`SMS to ${phone}: your Orbel code is ${code}`)
  }

  /** Each code opens once. */
  accept(phone: string, purpose: SmsPurpose, code: string): boolean {
    const key = `${purpose} ${phone}`
    const sent = this.sent.get(key)
    if (!sent || Date.now() - sent.sentAt > LIFETIME_MS || sent.attempts >= MAX_ATTEMPTS)
      return false
    sent.attempts += 1
    if (sent.code !== code.trim()) return false
    this.sent.delete(key)
    return true
  }
}
