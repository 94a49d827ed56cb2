import { createHash } from 'node:crypto'
import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import type { StorageUsage } from '@/vault/status/storage-usage'
import { type SyncFrameCodec, SyncPayloadType } from '@/vault/wire/frame-codec'
import type { SyncReply } from '@/vault/wire/messages'
import { SyncFaults } from './sync-faults'
import { answerSyncRequest, type SyncWorld, storageOf } from './sync-rules'
import type { VaultRecord } from './vault-record'

type Bytes = Uint8Array<ArrayBuffer>

/** Keeps the bytes of every version. */
export interface ContentStore {
  read(versionId: string): Bytes | undefined
  write(versionId: string, content: Bytes): void
  remove(versionId: string): void
}

/** The notes of one account with all that clients can ask of them. */
export class Vault {
  constructor(
    private readonly record: VaultRecord,
    private readonly contents: ContentStore,
    private readonly world: SyncWorld,
    private readonly faults = new SyncFaults(),
  ) {}

  get storage(): StorageUsage {
    return storageOf(this.record, this.world)
  }

  /** What it confirms is on the disk; what can't be written there makes it fail. */
  answer(request: JsonObject): SyncReply {
    const reply = this.faults.apply(request.op, () =>
      this.record.atomically(() => answerSyncRequest(this.record, request, this.world)),
    )
    if (request.op === 'begin_upload') this.clearUp()
    return reply
  }

  /** Every edit leaves a whole text behind. */
  private clearUp(): void {
    const dropped = this.record.atomically(() => this.record.dropPassed())
    for (const versionId of dropped) this.contents.remove(versionId)
  }

  async answerFrame(codec: SyncFrameCodec, frame: Bytes): Promise<Bytes> {
    const { request, requestId } = await readRequest(codec, frame)
    return codec.pack(this.answer(request), SyncPayloadType.ControlResponse, requestId)
  }

  get maxFileBytes(): number {
    return this.world.maxFileBytes
  }

  /** Stores the content of an announced version; gives its MD5, or nothing for any other. */
  receive(versionId: string, content: Bytes): string | undefined {
    if (!this.record.uploads.get(versionId) || content.length > this.maxFileBytes) return undefined
    this.contents.write(versionId, content)
    const hash = createHash('sha256').update(content).digest('hex')
    this.record.contents.put(versionId, { hash, size: content.length })
    return createHash('md5').update(content).digest('hex')
  }

  /** Clients name the version: one that this vault doesn't have might be a path to other files. */
  read(versionId: string): Bytes | undefined {
    return this.record.contents.get(versionId) && this.contents.read(versionId)
  }
}

export class UnreadableFrameError extends Error {}

async function readRequest(codec: SyncFrameCodec, frame: Bytes) {
  try {
    const { payload, requestId } = await codec.unpack(frame)
    const request: unknown = JSON.parse(new TextDecoder().decode(payload))
    if (isRecord(request)) return { request, requestId }
  } catch {}
  throw new UnreadableFrameError()
}
