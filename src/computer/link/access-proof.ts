import { HARNESS_PROOF_LABEL } from '@/foundation/build-config'
import { isRecord } from '@/foundation/values/json-values'
import { fromBase64, toBase64 } from '@/platform/files/base64'

/**
 * How a phone shows that its user knows the password of a computer: the password itself stays here,
 * what leaves is a digest that is good for one question of the computer.
 */
export interface HarnessPasswordChallenge {
  kdf: 'pbkdf2-sha256'
  iterations: number
  salt: string
  challengeId: string
  nonce: string
}

export type Bytes = Uint8Array<ArrayBuffer>

export interface HarnessAccessCrypto {
  pbkdf2Sha256(password: Bytes, salt: Bytes, iterations: number, length: number): Promise<Bytes>
  hmacSha256(key: Bytes, data: Bytes): Promise<Bytes>
}

/** Fewer rounds would make the password easy to guess from the digest, more would hang the phone. */
const MIN_ITERATIONS = 100_000
const MAX_ITERATIONS = 5_000_000
const MIN_SALT_BYTES = 16
const KEY_BYTES = 32

function subtleCrypto(): SubtleCrypto {
  const subtle = globalThis.crypto?.subtle
  if (subtle) return subtle
  throw new Error('Platform cryptography is unavailable: pass a HarnessAccessCrypto.')
}

export const defaultHarnessAccessCrypto: HarnessAccessCrypto = {
  async pbkdf2Sha256(password, salt, iterations, length) {
    const subtle = subtleCrypto()
    const key = await subtle.importKey('raw', password, 'PBKDF2', false, ['deriveBits'])
    const rule = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations }
    return new Uint8Array(await subtle.deriveBits(rule, key, length * 8))
  },
  async hmacSha256(secret, data) {
    const subtle = subtleCrypto()
    const rule = { name: 'HMAC', hash: 'SHA-256' }
    const key = await subtle.importKey('raw', secret, rule, false, ['sign'])
    return new Uint8Array(await subtle.sign('HMAC', key, data))
  },
}

export function isPasswordChallenge(value: unknown): value is HarnessPasswordChallenge {
  if (!isRecord(value) || value.kdf !== 'pbkdf2-sha256') return false
  const { iterations, salt, challengeId, nonce } = value
  return (
    Number.isInteger(iterations) &&
    Number(iterations) >= MIN_ITERATIONS &&
    Number(iterations) <= MAX_ITERATIONS &&
    typeof salt === 'string' &&
    (base64UrlDecode(salt)?.length ?? 0) >= MIN_SALT_BYTES &&
    typeof challengeId === 'string' &&
    typeof nonce === 'string'
  )
}

export async function deriveHarnessAccessKey(
  password: string,
  { salt, iterations }: Pick<HarnessPasswordChallenge, 'salt' | 'iterations'>,
  crypto = defaultHarnessAccessCrypto,
): Promise<Bytes> {
  const saltBytes = base64UrlDecode(salt)
  if (!saltBytes) throw new Error('invalid salt')
  // Keyboards write an accented letter as one character or as two.
  const typed = new TextEncoder().encode(password.normalize('NFC'))
  return crypto.pbkdf2Sha256(typed, saltBytes, iterations, KEY_BYTES)
}

export const harnessProofMessage = (computerId: string, phoneId: string, nonce: string): string =>
  [HARNESS_PROOF_LABEL, computerId, phoneId, nonce].join('\n')

export async function harnessProofResponse(
  key: Bytes,
  computerId: string,
  phoneId: string,
  nonce: string,
  crypto = defaultHarnessAccessCrypto,
): Promise<string> {
  const message = new TextEncoder().encode(harnessProofMessage(computerId, phoneId, nonce))
  return base64UrlEncode(await crypto.hmacSha256(key, message))
}

export const base64UrlEncode = (bytes: Uint8Array): string =>
  toBase64(bytes).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')

/** Null for a text that is none. */
export function base64UrlDecode(text: string): Bytes | null {
  const digits = text.replace(/=+$/, '')
  if (!/^[\w-]*$/.test(digits) || digits.length % 4 === 1) return null
  return fromBase64(digits.replaceAll('-', '+').replaceAll('_', '/'))
}
