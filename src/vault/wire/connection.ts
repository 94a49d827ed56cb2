import { withCurrentDeviceHeaders } from '@/api/account/device-identity'
import { environmentServerUrl } from '@/api/account/server-environments'
import { type AuthFailure, extractAuthFailure, isSuccessStatus } from '@/api/http/http-result'
import { NATIVE_TIME_LIMITS } from '@/api/http/native-http'
import { joinServerUrl } from '@/api/http/server-url'
import { SYNC_COMPRESSION, SYNC_KEY_LABEL } from '@/foundation/build-config'
import { parseJson } from '@/foundation/values/json-values'
import { policyAllowsWrites, type SyncPolicy } from '../status/facts'
import type { StorageUsage } from '../status/storage-usage'
import { SyncClientTooOldError, SyncRequestError } from './errors'
import { SyncFrameCodec, SyncPayloadType, toBytes } from './frame-codec'
import { whileHeardOf } from './heard-of'
import type { SyncHost } from './host'
import { DEFAULT_VAULT_ID, SYNC_PROTOCOL, type SyncOp } from './messages'
import { type AnySyncReply, readSyncReply } from './replies'

export interface SyncCredentials {
  accessToken: string | null
  webUrl?: string | null
  litellmUrl?: string | null
  env: string
}

interface ConnectionEvents {
  onPolicy(policy: SyncPolicy): void
  onAuthFailure(failure: AuthFailure): void
  onStorage(storage: StorageUsage): void
}

const HEADERS_LIFETIME_MS = 60_000

const decoder = new TextDecoder()

const WRITING_OPS: readonly SyncOp[] = ['begin_upload', 'commit', 'delete']

/** The control channel to the server, under one access token. */
export class SyncConnection {
  readonly codec: SyncFrameCodec
  readonly serverUrl: string
  private knownHeaders: Record<string, string> = {}
  private headersMadeAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly host: SyncHost,
    readonly accessToken: string,
    readonly credentials: SyncCredentials,
    private readonly events: ConnectionEvents,
  ) {
    this.serverUrl = resolveSyncServerUrl(credentials)
    this.codec = new SyncFrameCodec(accessToken, {
      keyLabel: SYNC_KEY_LABEL,
      compression: SYNC_COMPRESSION,
      crypto: host.crypto,
    })
  }

  /** Sends one request. An answer that refuses it is an answer; only `status` tells. */
  async syncPost(
    op: SyncOp,
    fields: Record<string, unknown>,
    signal: AbortSignal,
  ): Promise<AnySyncReply> {
    const request = { op, ...fields, syncProtocol: SYNC_PROTOCOL }
    const reply = readSyncReply(await this.postSyncFrame(request, signal))
    if (reply.status === 426 || reply.code === 'SYNC_CLIENT_TOO_OLD') {
      const policy = policyForOldClient(op, reply)
      console.warn('[sync] client too old for server policy', { op, level: policy.level })
      this.events.onPolicy(policy)
      throw new SyncClientTooOldError(op, policy)
    }
    if (reply.syncPolicy) this.events.onPolicy(reply.syncPolicy)
    if (reply.storage) this.events.onStorage(reply.storage)
    return reply
  }

  private async postSyncFrame(request: unknown, signal: AbortSignal): Promise<unknown> {
    const frame = await this.codec.pack(
      request,
      SyncPayloadType.ControlRequest,
      this.randomRequestId(),
    )
    signal.throwIfAborted()
    const { status, statusText, body } = await whileHeardOf({ host: this.host, signal }, (watch) =>
      this.send(frame, watch.signal),
    )
    if (!isSuccessStatus(status)) {
      const text = decoder.decode(body)
      this.maybeNotifyAuthFailure(parseJson(text))
      throw new SyncRequestError(`HTTP ${[status, statusText].filter(Boolean).join(' ')} - ${text}`)
    }
    const { payload } = await this.codec.unpack(body)
    signal.throwIfAborted()
    return JSON.parse(decoder.decode(payload))
  }

  private async send(
    frame: Uint8Array<ArrayBuffer>,
    signal: AbortSignal,
  ): Promise<{ status: number; statusText?: string; body: Uint8Array<ArrayBuffer> }> {
    const url = joinServerUrl(this.serverUrl, '/api/client/sync')
    const headers = this.headers()
    const { http } = this.host
    if (http) {
      const request = { url, method: 'POST', headers, data: frame, ...NATIVE_TIME_LIMITS }
      const answer = await http.request({ ...request, responseType: 'arraybuffer' })
      // A failure may come as text.
      return { status: answer.status, body: toBytes(answer.data ?? '') }
    }
    const answer = await this.host.sideFetch(url, {
      method: 'POST',
      headers,
      body: frame,
      signal,
    })
    const body = new Uint8Array(await answer.arrayBuffer())
    return { status: answer.status, statusText: answer.statusText, body }
  }

  /** To find out the time zone takes longer than the rest of a small request. */
  private headers(): Record<string, string> {
    const now = this.host.now()
    if (now - this.headersMadeAt > HEADERS_LIFETIME_MS) {
      const own = {
        Authorization: `Bearer ${this.accessToken}`,
        'Content-Type': 'application/octet-stream',
        'X-Vault-Id': DEFAULT_VAULT_ID,
      }
      this.knownHeaders = this.host.http ? own : withCurrentDeviceHeaders(own)
      this.headersMadeAt = now
    }
    return this.knownHeaders
  }

  /** Tells the client when an answer says that the sign-in is no longer valid. */
  maybeNotifyAuthFailure(body: unknown): void {
    const failure = extractAuthFailure(body)
    if (failure) this.events.onAuthFailure(failure)
  }

  randomRequestId(): number {
    const [id = 0] = new Uint32Array(this.host.crypto.getRandomValues(new Uint8Array(4)).buffer)
    return id
  }
}

function policyForOldClient(op: SyncOp, { syncPolicy, error }: AnySyncReply): SyncPolicy {
  if (syncPolicy && !policyAllowsWrites(syncPolicy)) return syncPolicy
  const level = WRITING_OPS.includes(op) ? 'write_blocked' : 'blocked'
  return { level, message: error || undefined }
}

/** Without a server of its own, an account uses the one that its model proxy names. */
function resolveSyncServerUrl({ webUrl, litellmUrl, env }: SyncCredentials): string {
  if (webUrl) return webUrl
  const environmentUrl = environmentServerUrl(env)
  if (!litellmUrl || !URL.canParse(litellmUrl)) return environmentUrl
  const { protocol, hostname } = new URL(litellmUrl)
  return `${protocol}//${hostname}:${new URL(environmentUrl).port || '3000'}`
}
