import { withCurrentDeviceHeaders } from '@/api/account/device-identity'
import { environmentServerUrl } from '@/api/account/server-environments'
import { type AuthFailure, extractAuthFailure, isSuccessStatus } from '@/api/http/http-result'
import { joinServerUrl } from '@/api/http/server-url'
import { parseJson } from '@/foundation/values/json-values'
import { policyAllowsWrites, type SyncPolicy } from '../status/facts'
import type { StorageUsage } from '../status/storage-usage'
import { requestError, SyncClientTooOldError } from './errors'
import { createSyncCodec, type SyncFrameCodec } from './frame-codec'
import { whileHeardOf } from './heard-of'
import type { SyncHost } from './host'
import type { ControlAnswer } from './line/sync-line'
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
    this.codec = createSyncCodec(accessToken, host.crypto)
  }

  /** Sends one request. An answer that refuses it is an answer; only `status` tells. */
  async syncPost(
    op: SyncOp,
    fields: Record<string, unknown>,
    signal: AbortSignal,
    bringUpTo?: number,
  ): Promise<AnySyncReply> {
    const request = { op, ...fields, syncProtocol: SYNC_PROTOCOL }
    const { text, content } = await this.exchange(request, signal, bringUpTo)
    const reply: AnySyncReply = { ...readSyncReply(JSON.parse(text)), content }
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

  private async exchange(
    message: unknown,
    signal: AbortSignal,
    bringUpTo: number | undefined,
  ): Promise<ControlAnswer> {
    const { accessToken, host } = this
    const url = joinServerUrl(this.serverUrl, '/api/client/sync')
    const request = { url, headers: this.headers(), accessToken, message, bringUpTo }
    const answer = await whileHeardOf({ host, signal }, (watch) =>
      host.line.exchange(request, watch.signal),
    )
    const { status, statusText, text } = answer
    if (isSuccessStatus(status)) return answer
    this.maybeNotifyAuthFailure(parseJson(text))
    throw requestError(`HTTP ${[status, statusText].filter(Boolean).join(' ')} - ${text}`, status)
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
