import { createCipheriv, createDecipheriv, hkdfSync, randomFillSync } from 'node:crypto'
import type { FrameCrypto } from '@/vault/wire/frame-codec'

const TAG_BYTES = 16

/**
 * The ciphers of the browser, computed at once: there each small frame waits for another thread,
 * which takes many times as long, and simulations need one order of events.
 */
export function nodeFrameCrypto(
  getRandomValues: FrameCrypto['getRandomValues'] = randomFillSync,
): FrameCrypto {
  const bytesOf = (source: BufferSource) =>
    source instanceof ArrayBuffer
      ? Buffer.from(source)
      : Buffer.from(source.buffer, source.byteOffset, source.byteLength)
  const rawKeys = new WeakMap<CryptoKey, Buffer>()

  return {
    getRandomValues,
    subtle: {
      async importKey(_format: unknown, source: unknown) {
        const key = {} as CryptoKey
        rawKeys.set(key, bytesOf(source as BufferSource))
        return key
      },
      async deriveBits(derivation, key, length) {
        const { salt, info } = derivation as HkdfParams
        const secret = rawKeys.get(key) ?? ''
        return hkdfSync('sha256', secret, bytesOf(salt), bytesOf(info), (length ?? 0) / 8)
      },
      async encrypt(cipher, key, data) {
        const { iv, additionalData = new Uint8Array() } = cipher as AesGcmParams
        const encryption = createCipheriv('aes-256-gcm', rawKeys.get(key) ?? '', bytesOf(iv))
        encryption.setAAD(bytesOf(additionalData))
        const body = Buffer.concat([encryption.update(bytesOf(data)), encryption.final()])
        return new Uint8Array(Buffer.concat([body, encryption.getAuthTag()])).buffer
      },
      async decrypt(cipher, key, data) {
        const { iv, additionalData = new Uint8Array() } = cipher as AesGcmParams
        const sealed = bytesOf(data)
        const decryption = createDecipheriv('aes-256-gcm', rawKeys.get(key) ?? '', bytesOf(iv))
        decryption.setAAD(bytesOf(additionalData))
        decryption.setAuthTag(sealed.subarray(-TAG_BYTES))
        const body = decryption.update(sealed.subarray(0, -TAG_BYTES))
        return new Uint8Array(Buffer.concat([body, decryption.final()])).buffer
      },
    },
  }
}
