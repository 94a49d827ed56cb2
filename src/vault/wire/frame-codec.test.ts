import { createHash } from 'node:crypto'
import { deflateRawSync, deflateSync } from 'node:zlib'
import { describe, expect, it } from 'vitest'
import { SyncFrameCodec, SyncPayloadType } from './frame-codec'

const SETTINGS = { keyLabel: 'orbel-sync-key', compression: 'zlib' } as const
const codec = new SyncFrameCodec('token', SETTINGS)
const text = (bytes: Uint8Array) => new TextDecoder().decode(bytes)

describe('a frame', () => {
  it('carries a request there and back under a header of fixed form', async () => {
    const request = { op: 'sync_state', since: 4, path: 'Notizen/Übung.md' }
    const frame = await codec.pack(request, SyncPayloadType.ControlRequest, 0xfffffffe)

    expect([...frame.slice(0, 4)]).toEqual([0x4f, 0x53, 0x13, 1])
    expect([...frame.slice(12, 28)]).toEqual([...createHash('md5').update('token').digest()])
    const read = await codec.unpack(frame)
    expect(read).toMatchObject({
      version: 1,
      flags: 3,
      payloadType: SyncPayloadType.ControlRequest,
      requestId: 0xfffffffe,
      totalLength: frame.length,
      keyId: 1,
      authTagLen: 16,
    })
    expect(JSON.parse(text(read.payload))).toEqual(request)
  })

  it.each([
    ['zlib', deflateSync],
    ['raw', deflateRawSync],
  ] as const)('compresses an empty payload too: %s', async (compression, deflate) => {
    const empty = new SyncFrameCodec('token', { ...SETTINGS, compression })
    const frame = await empty.pack(new Uint8Array(), SyncPayloadType.ProxyUploadCommit, 1)
    expect(frame.length).toBe(58 + deflate('').length)
    expect((await empty.unpack(frame)).payload).toHaveLength(0)
  })

  it('never repeats its nonce', async () => {
    const [first, second] = [await codec.pack('a', 1, 1), await codec.pack('a', 1, 1)]
    expect(first.slice(29, 41)).not.toEqual(second.slice(29, 41))
    expect(first.slice(42)).not.toEqual(second.slice(42))
  })
})

describe('a damaged or foreign frame', () => {
  it('is refused when a bit of the header, the text or the tag has changed', async () => {
    const frame = await codec.pack('secret', SyncPayloadType.ControlRequest, 7)
    for (const at of [3, 8, 12, 27, 28, 42, frame.length - 1]) {
      const damaged = frame.slice()
      damaged[at]! ^= 1
      await expect(codec.unpack(damaged), `byte ${at}`).rejects.toThrow()
    }
  })

  it('cannot be read with another token', async () => {
    const other = new SyncFrameCodec('another token', SETTINGS)
    await expect(other.unpack(await codec.pack('a', 1, 1))).rejects.toThrow()
    expect(other.getSessionToken()).not.toEqual(codec.getSessionToken())
  })

  it.each([
    ['too short', new Uint8Array(41), 'Frame too small (41 < 42)'],
    ['of another protocol', new Uint8Array(42).fill(1, 1, 2), 'Invalid magic: 0x1'],
  ])('%s', async (_, frame, message) => {
    await expect(codec.unpack(frame)).rejects.toThrow(message)
  })

  it('is refused when it would fill the memory', async () => {
    const random = new Uint8Array(300_000)
    for (let at = 0; at < random.length; at += 65536) {
      crypto.getRandomValues(random.subarray(at, at + 65536))
    }
    const { payload } = await codec.unpack(await codec.pack(random, 1, 1))
    // To compare so many values one by one takes seconds.
    expect(Buffer.compare(payload, random)).toBe(0)
    const frame = await codec.pack(new Uint8Array(40 * 1024 ** 2), 1, 1)
    expect(frame.length).toBeLessThan(50_000)
    await expect(codec.unpack(frame)).rejects.toThrow('too large')
  })

  it('is refused when it was cut short', async () => {
    const frame = await codec.pack('a', 1, 1)
    const cut = codec.unpack(frame.slice(0, -1))
    await expect(cut).rejects.toThrow(
      `Length mismatch: expected ${frame.length}, got ${frame.length - 1}`,
    )
  })
})

it('has no session token before its key is derived', async () => {
  const fresh = new SyncFrameCodec('token', SETTINGS)
  expect(() => fresh.getSessionToken()).toThrow('Codec not initialised — call init() first')
  await fresh.init()
  expect(fresh.getSessionToken()).toHaveLength(16)
})
