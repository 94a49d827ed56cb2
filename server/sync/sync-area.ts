import { randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { SyncFrameCodec } from '@/vault/wire/frame-codec'
import { bearerToken } from '../core/access/bearer-token'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import { nodeFrameCrypto } from './frame-crypto'
import { type SyncFault, SyncFaults } from './sync-faults'
import { TransferSession } from './transfer-session'
import { TransferTickets } from './transfer-tickets'
import { UnreadableFrameError, Vault } from './vault'
import { openVaultStore } from './vault-store'

const TOTAL_BYTES = 1024 ** 3
const MAX_FILE_BYTES = 20 * 1024 ** 2
const CONTENT_PATH = '/api/sync/contents'
const SOCKET_PATH = '/sync/v1/transfer'

/** The build of the app reads the same variables: both ends must agree. */
const { ORBEL_BUILD_SYNC_KEY_LABEL, ORBEL_BUILD_SYNC_COMPRESSION } = process.env

const MAX_CODECS = 100

/** Making the keys of a codec takes longer than a request does. */
class Codecs {
  private readonly known = new Map<string, SyncFrameCodec>()

  of(accessToken: string): SyncFrameCodec {
    const codec = this.known.get(accessToken) ?? newCodec(accessToken)
    // The one that was not used for longest stands first, and goes first.
    this.known.delete(accessToken)
    this.known.set(accessToken, codec)
    for (const oldest of this.known.keys()) {
      if (this.known.size <= MAX_CODECS) break
      this.known.delete(oldest)
    }
    return codec
  }
}

const newCodec = (accessToken: string) =>
  new SyncFrameCodec(accessToken, {
    keyLabel: ORBEL_BUILD_SYNC_KEY_LABEL || 'orbel-sync-key',
    compression: ORBEL_BUILD_SYNC_COMPRESSION === 'raw' ? 'raw' : 'zlib',
    crypto: nodeFrameCrypto(),
  })

/** The encrypted notes sync: one control channel, and contents over HTTP or sockets. */
export function registerSync(core: ServerCore): void {
  const { accounts, open, signedIn, sockets, state, settings } = core
  const tickets = new TransferTickets()
  const faults = new SyncFaults()
  const codecs = new Codecs()
  if (settings.faults) {
    open.post('/api/faults/sync', async (c) => {
      faults.add(await c.req.json<SyncFault>())
      return c.json({})
    })
  }

  function vaultOf(accountId: string, serverUrl = ''): Vault {
    const { record, contents } = openVaultStore(state, accountId)
    const world = {
      now: Date.now,
      newId: randomUUID,
      totalBytes: TOTAL_BYTES,
      maxFileBytes: MAX_FILE_BYTES,
      transferOf: (versionId: string, protocol?: string) => ({
        url:
          protocol === 'ws'
            ? `${serverUrl.replace(/^http/, 'ws')}${SOCKET_PATH}`
            : `${serverUrl}${CONTENT_PATH}/${tickets.issue({ accountId, versionId })}`,
      }),
    }
    return new Vault(record, contents, world, faults)
  }

  accounts.addFact('storage', ({ id }) => vaultOf(id).storage)

  signedIn.post('/api/client/sync', async (c) => {
    const token = bearerToken(c) ?? ''
    const vault = vaultOf(c.var.account.id, new URL(c.req.url).origin)
    const frame = new Uint8Array(await c.req.arrayBuffer())
    const answer = await vault.answerFrame(codecs.of(token), frame).catch((error) => {
      if (!(error instanceof UnreadableFrameError)) throw error
      throw new ApiError(400, 'The request could not be decrypted', 'SYNC_FRAME_INVALID')
    })
    return c.body(answer, 200, { 'Content-Type': 'application/octet-stream' })
  })

  open.put(`${CONTENT_PATH}/:ticket`, async (c) => {
    const transfer = tickets.find(c.req.param('ticket'))
    const content = new Uint8Array(await c.req.arrayBuffer())
    const md5 = transfer && vaultOf(transfer.accountId).receive(transfer.versionId, content)
    return md5 ? c.body(null, 200, { ETag: `"${md5}"` }) : c.notFound()
  })

  open.get(`${CONTENT_PATH}/:ticket`, (c) => {
    const transfer = tickets.find(c.req.param('ticket'))
    const content = transfer && vaultOf(transfer.accountId).read(transfer.versionId)
    return content ? c.body(content) : c.notFound()
  })

  sockets.on(SOCKET_PATH, (socket, _url, { headers }: IncomingMessage) => {
    const session = new TransferSession(socket, (accessToken) => {
      const { account } = accounts.authenticate(accessToken)
      return { vault: vaultOf(account.id, `http://${headers.host}`), codec: codecs.of(accessToken) }
    })
    socket.on('message', (data: Buffer, isBinary) => {
      void session.receive(isBinary ? new Uint8Array(data) : data.toString())
    })
  })
}
