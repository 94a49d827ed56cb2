import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import { type SyncFrameCodec, SyncPayloadType } from '@/vault/wire/frame-codec'
import type { Vault } from './vault'

const DONE = 1000
const FAILED = 1011
const REFUSED = 1008
const CHUNK_BYTES = 512 * 1024

type Bytes = Uint8Array<ArrayBuffer>

export interface SessionLink {
  send(data: string | Bytes): void
  close(code: number, reason: string): void
}

/** Throws when the token belongs to nobody. */
type Admit = (accessToken: string) => { vault: Vault; codec: SyncFrameCodec }

/** One encrypted transfer: the client says who it is and which version it sends or wants. */
export class TransferSession {
  private upload: { versionId: string; chunks: Bytes[]; size: number } | undefined
  private admitted: ReturnType<Admit> | undefined
  private queue: Promise<void> = Promise.resolve()

  constructor(
    private readonly link: SessionLink,
    private readonly admit: Admit,
  ) {}

  /** Messages are worked off one after another. */
  receive(message: string | Bytes): Promise<void> {
    this.queue = this.queue
      .then(() => (typeof message === 'string' ? this.open(message) : this.readFrame(message)))
      .catch((error) => this.link.close(FAILED, String(error.message).slice(0, 100)))
    return this.queue
  }

  private async open(text: string): Promise<void> {
    const { op, versionId, userToken } = parseObject(text)
    try {
      this.admitted = this.admit(String(userToken))
    } catch (error) {
      this.link.send(JSON.stringify({ op: 'error', ...describe(error) }))
      this.link.close(REFUSED, 'Not admitted')
      return
    }
    this.link.send(JSON.stringify({ op: 'auth_ok' }))
    if (op === 'auth_put') this.upload = { versionId: String(versionId), chunks: [], size: 0 }
    else await this.sendContent(String(versionId), this.admitted)
  }

  private async sendContent(versionId: string, { vault, codec }: ReturnType<Admit>): Promise<void> {
    const content = vault.read(versionId)
    if (!content) throw new Error('The content of this version is gone')
    for (let start = 0; start < content.length; start += CHUNK_BYTES) {
      const chunk = content.subarray(start, start + CHUNK_BYTES)
      this.link.send(await codec.pack(chunk, SyncPayloadType.ProxyDownloadChunk, 0))
    }
    this.link.close(DONE, 'Sent')
  }

  private async readFrame(frame: Bytes): Promise<void> {
    if (!this.upload || !this.admitted) throw new Error('Nobody asked to send')
    const { payloadType, payload } = await this.admitted.codec.unpack(frame)
    const { versionId, chunks } = this.upload
    if (payloadType === SyncPayloadType.ProxyUploadChunk) {
      chunks.push(payload)
      this.upload.size += payload.length
      if (this.upload.size > this.admitted.vault.maxFileBytes) throw new Error('Too large')
    }
    if (payloadType !== SyncPayloadType.ProxyUploadCommit) return
    const content = new Uint8Array(Buffer.concat(chunks))
    if (!this.admitted.vault.receive(versionId, content)) throw new Error('Nobody announced this')
    this.link.close(DONE, 'Stored')
  }
}

function parseObject(text: string): JsonObject {
  const value: unknown = JSON.parse(text)
  return isRecord(value) ? value : {}
}

const describe = (error: unknown) => {
  const { message, code } = error as { message?: string; code?: string }
  return { msg: message, code }
}
