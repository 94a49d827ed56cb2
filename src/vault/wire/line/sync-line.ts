import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { isSuccessStatus, NOT_JSON_ERROR } from '@/api/http/http-result'
import {
  createSyncCodec,
  type FrameCrypto,
  type SyncFrameCodec,
  SyncPayloadType,
} from '../frame-codec'
import type { BroughtContent } from '../messages'
import { readSyncReply } from '../replies'

export interface ShortRequest {
  url: string
  method?: string
  headers?: Record<string, string>
  body?: BodyInit | null
}

/** It comes whole. */
export interface ShortAnswer {
  status: number
  statusText?: string
  headers: [string, string][]
  body: ArrayBuffer
}

export type Send = (request: ShortRequest, signal?: AbortSignal | null) => Promise<ShortAnswer>

/** A request of the control channel before it is packed. */
export interface ControlRequest {
  url: string
  headers: Record<string, string>
  accessToken: string
  message: unknown
  /** The content that the reply points to comes along, unless it is longer than this. */
  bringUpTo?: number
}

export interface ControlAnswer {
  status: number
  statusText?: string
  /** The reply in JSON, or whatever came with a failure. */
  text: string
  content?: BroughtContent
}

/** For short requests. Only plain data cross it: the other end may lie in another thread. */
export interface SyncLine {
  send: Send
  exchange(request: ControlRequest, signal: AbortSignal): Promise<ControlAnswer>
}

const decoder = new TextDecoder()

export function openSyncLine(send: Send, crypto: FrameCrypto): SyncLine {
  let latest: { accessToken: string; codec: SyncFrameCodec } | undefined

  function codecFor(accessToken: string): SyncFrameCodec {
    if (latest?.accessToken !== accessToken) {
      latest = { accessToken, codec: createSyncCodec(accessToken, crypto) }
    }
    return latest.codec
  }

  /** Nothing when it fails: the reason shows when the content is asked for by itself. */
  async function bring(
    reply: string,
    upTo: number,
    signal: AbortSignal,
  ): Promise<BroughtContent | undefined> {
    try {
      const { status, downloadUrl: url, size, requiredHeaders } = readSyncReply(JSON.parse(reply))
      if (status !== 200 || !url || size === undefined || size > upTo) return undefined
      const answer = await send({ url, headers: requiredHeaders }, signal)
      if (!isSuccessStatus(answer.status)) return undefined
      const bytes = new Uint8Array(answer.body)
      return { bytes, hash: bytesToHex(sha256(bytes)) }
    } catch {
      return undefined
    }
  }

  return {
    send,
    async exchange({ url, headers, accessToken, message, bringUpTo }, signal) {
      const codec = codecFor(accessToken)
      const frame = await codec.pack(message, SyncPayloadType.ControlRequest)
      signal.throwIfAborted()
      const answer = await send({ url, method: 'POST', headers, body: frame }, signal)
      const { status, statusText } = answer
      const body = new Uint8Array(answer.body)
      if (!isSuccessStatus(status)) return { status, statusText, text: decoder.decode(body) }
      if (isWebPage(answer)) throw new Error(NOT_JSON_ERROR)
      const text = decoder.decode((await codec.unpack(body)).payload)
      const content = bringUpTo ? await bring(text, bringUpTo, signal) : undefined
      return { status, statusText, text, content }
    },
  }
}

/** Hotels answer everything with their own. */
const isWebPage = ({ headers }: ShortAnswer) =>
  headers.some(([name, value]) => /^content-type$/i.test(name) && value.includes('html'))

export function sendBy(request: typeof fetch): Send {
  return async ({ url, ...options }, signal) => {
    const response = await request(url, { ...options, signal })
    const { status, statusText } = response
    const body = await response.arrayBuffer()
    return { status, statusText, headers: [...response.headers], body }
  }
}

/** For readers of files: as much of a response as they use. A real one would read its body again. */
export function fetchBy(send: Send): typeof fetch {
  return async (input, { method, headers, body: sent, signal } = {}) => {
    const options = { method, headers: headers as Record<string, string>, body: sent }
    const answer = await send({ url: String(input), ...options }, signal)
    const { status, body } = answer
    const response = {
      ok: isSuccessStatus(status),
      status,
      get headers() {
        return new Headers(answer.headers)
      },
      body: null,
      arrayBuffer: async () => body,
      text: async () => decoder.decode(body),
    }
    return response as unknown as Response
  }
}
