import { md5 } from '@noble/hashes/legacy.js'
import { concatBytes } from '@noble/hashes/utils.js'
import { deflateSync, Inflate, inflateSync, Unzlib, unzlibSync, zlibSync } from 'fflate'
import { SYNC_COMPRESSION, SYNC_KEY_LABEL } from '@/foundation/build-config'

export const SyncPayloadType = {
  ControlRequest: 1,
  ControlResponse: 2,
  ProxyUploadChunk: 3,
  ProxyDownloadChunk: 4,
  ProxyUploadCommit: 5,
} as const

export type SyncPayloadType = (typeof SyncPayloadType)[keyof typeof SyncPayloadType]

type Bytes = Uint8Array<ArrayBuffer>

interface SyncFrame {
  magic: number
  version: number
  flags: number
  payloadType: number
  totalLength: number
  requestId: number
  sessionToken: Bytes
  keyId: number
  nonce: Bytes
  authTagLen: number
  payload: Bytes
}

export interface FrameCrypto {
  subtle: Pick<SubtleCrypto, 'importKey' | 'deriveBits' | 'encrypt' | 'decrypt'>
  getRandomValues(bytes: Bytes): Bytes
}

/** Client and server must agree on the first two. */
interface SyncFrameSettings {
  keyLabel: string
  compression: 'zlib' | 'raw'
  crypto?: FrameCrypto
}

const SYNC_FRAME_MAGIC = 0x4f53
const VERSION = 1
const COMPRESSED = 1
const ENCRYPTED = 2

// Layout of the header; everything before the nonce is authenticated with the payload.
const SESSION_TOKEN_AT = 12
const KEY_ID_AT = 28
const NONCE_AT = 29
const TAG_LENGTH_AT = 41
const BODY_AT = 42
const TAG_BYTES = 16

const COMPRESSORS = {
  zlib: { compress: zlibSync, decompress: unzlibSync, Decompressor: Unzlib },
  raw: { compress: deflateSync, decompress: inflateSync, Decompressor: Inflate },
}

/** Larger than any page of a change feed, or piece of a file. */
const MAX_UNPACKED_BYTES = 32 * 1024 * 1024
/** The most that packing can save; what is shorter than this part of the limit needs no counting. */
const MAX_RATIO = 1032
const COUNTED_PIECE_BYTES = 4 * 1024

/** Nearly all messages fit in: to make room for each anew would take longer than to unpack it. */
const ROOM = new Uint8Array(64 * 1024)
/** For a few words, the tables of a compressor take longer than the words themselves. */
const SHORT_BYTES = 1024

/** A few bytes can stand for so many that they fill the memory. */
function unpackWithinLimit(packed: Uint8Array, compression: SyncFrameSettings['compression']) {
  const { decompress, Decompressor } = COMPRESSORS[compression]
  if (packed.length < ROOM.length) {
    const unpacked = decompress(packed, { out: ROOM })
    // A full room may have cut something off.
    if (unpacked.length < ROOM.length) return unpacked.slice()
  }
  if (packed.length * MAX_RATIO < MAX_UNPACKED_BYTES) return decompress(packed)
  const parts: Uint8Array[] = []
  let size = 0
  const stream = new Decompressor((part) => {
    size += part.length
    if (size > MAX_UNPACKED_BYTES) throw new Error('The frame is too large once it is unpacked')
    parts.push(part)
  })
  for (let start = 0; start < packed.length; start += COUNTED_PIECE_BYTES) {
    const end = start + COUNTED_PIECE_BYTES
    stream.push(packed.subarray(start, end), end >= packed.length)
  }
  return concatBytes(...parts)
}

/** As this build and its server have agreed. */
export function createSyncCodec(accessToken: string, crypto: FrameCrypto): SyncFrameCodec {
  const settings = { keyLabel: SYNC_KEY_LABEL, compression: SYNC_COMPRESSION, crypto } as const
  return new SyncFrameCodec(accessToken, settings)
}

/** Packs the messages of the notes sync into encrypted frames, under a key made from one access token. */
export class SyncFrameCodec {
  private readonly crypto: FrameCrypto
  private initPromise: Promise<void> | undefined
  private encryptionKey: CryptoKey | undefined
  private sessionToken: Bytes | undefined

  constructor(
    private readonly apiKey: string,
    private readonly settings: SyncFrameSettings,
  ) {
    this.crypto = settings.crypto ?? crypto
  }

  init(): Promise<void> {
    this.initPromise ??= this.deriveKeys().catch((error) => {
      this.initPromise = undefined
      throw error
    })
    return this.initPromise
  }

  getSessionToken(): Bytes {
    return this.initialised(this.sessionToken)
  }

  /** Bytes and text are taken as they are, any other value as JSON. */
  async pack(
    payload: unknown,
    payloadType: SyncPayloadType,
    requestId = this.randomRequestId(),
    keyId = 1,
  ): Promise<Bytes> {
    await this.init()
    const { compress } = COMPRESSORS[this.settings.compression]
    const plain = toBytes(payload)
    const isShort = plain.length > 0 && plain.length < SHORT_BYTES
    const body = compress(plain, { level: isShort ? 0 : 6 })

    const frame = new Uint8Array(BODY_AT + body.length + TAG_BYTES)
    const view = new DataView(frame.buffer)
    view.setUint16(0, SYNC_FRAME_MAGIC)
    view.setUint8(2, (VERSION << 4) | COMPRESSED | ENCRYPTED)
    view.setUint8(3, payloadType)
    view.setUint32(4, frame.length)
    view.setUint32(8, requestId)
    frame.set(this.getSessionToken(), SESSION_TOKEN_AT)
    view.setUint8(KEY_ID_AT, keyId)
    frame.set(this.crypto.getRandomValues(new Uint8Array(TAG_LENGTH_AT - NONCE_AT)), NONCE_AT)
    view.setUint8(TAG_LENGTH_AT, TAG_BYTES)

    const cipher = cipherOf(frame, TAG_BYTES)
    const key = this.initialised(this.encryptionKey)
    frame.set(new Uint8Array(await this.crypto.subtle.encrypt(cipher, key, body)), BODY_AT)
    return frame
  }

  async unpack(frame: Bytes): Promise<SyncFrame> {
    await this.init()
    if (frame.length < BODY_AT) throw new Error(`Frame too small (${frame.length} < ${BODY_AT})`)
    const view = new DataView(frame.buffer, frame.byteOffset, frame.byteLength)
    const magic = view.getUint16(0)
    if (magic !== SYNC_FRAME_MAGIC) throw new Error(`Invalid magic: 0x${magic.toString(16)}`)
    const totalLength = view.getUint32(4)
    if (totalLength !== frame.length) {
      throw new Error(`Length mismatch: expected ${totalLength}, got ${frame.length}`)
    }
    const flags = view.getUint8(2) & 0x0f
    const authTagLen = view.getUint8(TAG_LENGTH_AT)
    const body = await this.readBody(frame, flags, authTagLen)
    return {
      magic,
      version: view.getUint8(2) >> 4,
      flags,
      payloadType: view.getUint8(3),
      totalLength,
      requestId: view.getUint32(8),
      sessionToken: frame.slice(SESSION_TOKEN_AT, KEY_ID_AT),
      keyId: view.getUint8(KEY_ID_AT),
      nonce: frame.slice(NONCE_AT, TAG_LENGTH_AT),
      authTagLen,
      payload: body,
    }
  }

  private randomRequestId(): number {
    const [id = 0] = new Uint32Array(this.crypto.getRandomValues(new Uint8Array(4)).buffer)
    return id
  }

  private async readBody(frame: Bytes, flags: number, authTagLen: number): Promise<Bytes> {
    const body = frame.subarray(BODY_AT)
    const plain =
      flags & ENCRYPTED
        ? new Uint8Array(
            await this.crypto.subtle.decrypt(
              cipherOf(frame, authTagLen),
              this.initialised(this.encryptionKey),
              body,
            ),
          )
        : body.slice(0, body.length - authTagLen)
    return flags & COMPRESSED ? unpackWithinLimit(plain, this.settings.compression) : plain
  }

  private async deriveKeys(): Promise<void> {
    const { subtle } = this.crypto
    const secret = toBytes(this.apiKey)
    const material = await subtle.importKey('raw', secret, 'HKDF', false, ['deriveBits'])
    const derivation = {
      name: 'HKDF',
      hash: 'SHA-256',
      salt: new Uint8Array(),
      info: toBytes(this.settings.keyLabel),
    }
    const bits = await subtle.deriveBits(derivation, material, 256)
    this.encryptionKey = await subtle.importKey('raw', bits, 'AES-GCM', false, [
      'encrypt',
      'decrypt',
    ])
    this.sessionToken = new Uint8Array(md5(secret))
  }

  private initialised<Value>(value: Value | undefined): Value {
    if (value === undefined) throw new Error('Codec not initialised — call init() first')
    return value
  }
}

function cipherOf(frame: Bytes, tagBytes: number): AesGcmParams {
  return {
    name: 'AES-GCM',
    iv: frame.slice(NONCE_AT, TAG_LENGTH_AT),
    additionalData: frame.slice(0, NONCE_AT),
    tagLength: tagBytes * 8,
  }
}

const encoder = new TextEncoder()

export function toBytes(payload: unknown): Bytes {
  if (payload instanceof Uint8Array) return new Uint8Array(payload)
  return encoder.encode(typeof payload === 'string' ? payload : JSON.stringify(payload))
}
