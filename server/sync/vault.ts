import { createHash } from 'node:crypto'
import type { JsonObject } from '@/foundation/values/json-values'
import type { StorageUsage } from '@/vault/status/storage-usage'
import { type SyncFrameCodec, SyncPayloadType } from '@/vault/wire/frame-codec'
import type { SyncOp, SyncReply } from '@/vault/wire/messages'
import { SyncFaults } from './sync-faults'
import { acceptContent, answerSyncRequest, type SyncWorld, storageOf } from './sync-rules'
import type { VaultRecord } from './vault-record'

type Bytes = Uint8Array<ArrayBuffer>

/** They change nothing: written anew for each of them, a large vault would slow them all down. */
const READING_OPS: unknown[] = ['sync_state', 'begin_download'] satisfies SyncOp[]

/** Keeps the bytes of every version. */
export interface ContentStore {
  read(versionId: string): Bytes | undefined
  write(versionId: string, content: Bytes): void
}

/** The notes of one account with all that clients can ask of them. */
export class Vault {
  constructor(
    private readonly record: VaultRecord,
    private readonly contents: ContentStore,
    private readonly world: SyncWorld,
    private readonly save: () => void,
    private readonly faults = new SyncFaults(),
  ) {}

  get storage(): StorageUsage {
    return storageOf(this.record, this.world)
  }

  answer(request: JsonObject): SyncReply {
    const reply = this.faults.apply(request.op, () =>
      answerSyncRequest(this.record, request, this.world),
    )
    if (!READING_OPS.includes(request.op)) this.save()
    return reply
  }

  async answerFrame(codec: SyncFrameCodec, frame: Bytes): Promise<Bytes> {
    const { payload, requestId } = await codec.unpack(frame)
    const reply = this.answer(JSON.parse(new TextDecoder().decode(payload)))
    return codec.pack(reply, SyncPayloadType.ControlResponse, requestId)
  }

  /** Stores the content of an announced version; gives its MD5, or nothing for any other. */
  receive(versionId: string, content: Bytes): string | undefined {
    const hash = createHash('sha256').update(content).digest('hex')
    if (!acceptContent(this.record, versionId, { hash, size: content.length })) return undefined
    this.contents.write(versionId, content)
    this.save()
    return createHash('md5').update(content).digest('hex')
  }

  /** Clients name the version: one that this vault doesn't have might be a path to other files. */
  read(versionId: string): Bytes | undefined {
    const isOwn = Object.hasOwn(this.record.contents, versionId)
    return isOwn ? this.contents.read(versionId) : undefined
  }
}
