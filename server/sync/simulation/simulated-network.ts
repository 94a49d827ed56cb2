/*
 * Answers devices from a Vault whose rows and contents lie in memory. A request travels through
 * the weather, is served by its method and travels back; a socket gets a session on the same vault
 * and codec instead. Contents are kept by version id, apart from the rows that name them, so
 * whatever adds, loses or restores notes has to deal with both. Delays and failures are drawn from
 * the shared random source and pass on the virtual clock.
 */
import { createHash } from 'node:crypto'
import type { SeededRandom } from '@/foundation/values/seeded-random'
import { SyncFrameCodec } from '@/vault/wire/frame-codec'
import { nodeFrameCrypto } from '../frame-crypto'
import { SyncFaults } from '../sync-faults'
import type { SyncWorld } from '../sync-rules'
import { TransferSession } from '../transfer-session'
import { Vault } from '../vault'
import { VaultRecord } from '../vault-record'
import { MemoryRows } from './memory-rows'
import { SimulatedSocket, type Weather } from './simulated-socket'
import type { VirtualTime } from './virtual-time'

type Bytes = Uint8Array<ArrayBuffer>

export const FINE_WEATHER: Weather = { loss: 0, silence: 0, delay: 0, refusal: 0 }

export const SERVER_URL = 'http://server'
const TOKEN = 'token'

/** Only the agent gives notes a place here. */
export const NEWS_FOLDER = 'news/'

interface Answer {
  status: number
  body: Bytes
  headers?: Record<string, string>
}

/** One account on the real server rules, behind connections that fail, break and dawdle. */
export class SimulatedNetwork {
  weather: Weather = FINE_WEATHER
  private readonly rows = new MemoryRows()
  readonly record: VaultRecord
  /** The notes that devices have asked to send or fetch, the latest last. */
  readonly pathsInTransfer: string[] = []
  /** What the server is to answer instead of the truth. */
  readonly faults = new SyncFaults()
  readonly vault: Vault
  /**
   * Restoring replaces the whole map, so the functions handed to the vault look it up at each call
   * instead of keeping a reference.
   */
  private contents = new Map<string, Bytes>()
  private readonly codec: SyncFrameCodec
  private readonly world: SyncWorld
  /**
   * Shared by versions and runs, and never rolled back: after a backup at 7, a version v8 and a
   * restore as run 9, the next version is v10, so no id comes twice.
   */
  private ids = 0

  constructor(
    private readonly time: VirtualTime,
    private readonly random: SeededRandom,
  ) {
    this.record = new VaultRecord(this.rows, 'vault', 'first run', time.now)
    this.codec = new SyncFrameCodec(TOKEN, {
      keyLabel: 'orbel-sync-key',
      compression: 'zlib',
      crypto: nodeFrameCrypto(random.fill),
    })
    const contents = {
      read: (versionId: string) => this.contents.get(versionId),
      write: (versionId: string, content: Bytes) => void this.contents.set(versionId, content),
      remove: (versionId: string) => void this.contents.delete(versionId),
    }
    const world = {
      now: time.now,
      newId: () => `v${++this.ids}`,
      totalBytes: 1024 ** 3,
      maxFileBytes: 1024 ** 2,
      transferOf: (versionId: string) => ({ url: `${SERVER_URL}/${versionId}` }),
    }
    this.world = world
    this.vault = new Vault(this.record, contents, world, this.faults)
    // Taken before the replacement, which would otherwise call itself.
    const { answer } = this.vault
    this.vault.answer = (request) => {
      if (typeof request.path === 'string') this.rememberTransfer(request.path)
      return answer.call(this.vault, request)
    }
  }

  /** A request that has left arrives, even when its sender is gone by then. */
  readonly fetch = async (url: string, options: RequestInit = {}): Promise<Response> => {
    await this.travel()
    const answer: Answer = this.random.chance(this.weather.refusal)
      ? { status: 503, body: new TextEncoder().encode('{}') }
      : await this.serve(url, options)
    // A loss on the way back strikes after the server has done its work, so the sender sees a
    // failure for something that happened.
    await this.travel()
    return toResponse(answer)
  }

  openSocket(isHeard: () => boolean): SimulatedSocket {
    const socket = new SimulatedSocket(this.time, this.random, () => this.weather, isHeard)
    const session = new TransferSession(socket.serverEnd, (token) => {
      if (token !== TOKEN) throw new Error('Sign in again')
      return { vault: this.vault, codec: this.codec }
    })
    // The session needs the socket's end and the socket needs the session, so they are joined
    // last.
    socket.connect(session)
    return socket
  }

  /** Returns a way to start the server again with all that it has now, and nothing newer. */
  backUp(): () => void {
    const [rows, contents] = [this.rows.copy(), new Map(this.contents)]
    return () => {
      this.rows.restore(rows)
      // Copied again, so that later writes leave the backup as it was and it can be used more than
      // once.
      this.contents = new Map(contents)
      this.record.run = `run ${++this.ids}`
    }
  }

  /** A new note by an agent on the server. */
  deliver(text: string): void {
    // Goes past the vault's answers and the weather. The content is stored before the row that
    // names it, so the row never points at nothing.
    const versionId = this.world.newId()
    const path = `${NEWS_FOLDER}${versionId}.md`
    const content = new TextEncoder().encode(text)
    this.contents.set(versionId, content)
    const stored = {
      hash: createHash('sha256').update(content).digest('hex'),
      size: content.length,
    }
    this.record.contents.put(versionId, stored)
    this.record.changeRow({ path, versionId, ...stored, deleted: false })
  }

  /** As a store does that loses files. */
  loseContent(path: string): void {
    // The row itself is not touched here, and notes() decodes a missing content as an empty text.
    const versionId = this.record.rowAt(path)?.versionId ?? ''
    this.contents.delete(versionId)
    this.record.contents.remove(versionId)
  }

  /** What the server holds, by path. */
  notes(): Map<string, string> {
    return new Map(
      this.record
        .liveRows()
        .map(({ path, versionId }) => [
          path,
          new TextDecoder().decode(this.contents.get(versionId)),
        ]),
    )
  }

  private rememberTransfer(path: string): void {
    this.pathsInTransfer.push(path)
    // Shortened in place, since devices hand out this very array: after a, b, c and d it holds b,
    // c and d.
    if (this.pathsInTransfer.length > 3) this.pathsInTransfer.shift()
  }

  private async travel(): Promise<void> {
    const { loss, silence, delay } = this.weather
    // Settles neither way and sets no timer, so only a time limit of the caller can end the wait.
    if (this.random.chance(silence)) await new Promise(() => undefined)
    const isLate = this.random.chance(delay)
    const isLost = this.random.chance(loss)
    const duration = this.random.below(isLate ? 60_000 : 50)
    await new Promise<void>((resolve) => this.time.after(duration, resolve))
    // Thrown only after the journey's time has passed, and as a TypeError, which is what fetch
    // gives when a connection fails.
    if (isLost) throw new TypeError('Failed to fetch')
  }

  private async serve(url: string, { method, body, headers }: RequestInit): Promise<Answer> {
    if (method === 'POST') {
      if (new Headers(headers).get('authorization') !== `Bearer ${TOKEN}`) {
        const refusal = JSON.stringify({ code: 'AUTH_EXPIRED', error: 'Sign in again' })
        return { status: 401, body: new TextEncoder().encode(refusal) }
      }
      return { status: 200, body: await this.vault.answerFrame(this.codec, body as Bytes) }
    }
    // The base has 13 characters, so the id begins at index 14, after the slash: '/v12' gives
    // 'v12'.
    const versionId = url.slice(SERVER_URL.length + 1)
    if (method === 'PUT') {
      const md5 = this.vault.receive(versionId, body as Bytes)
      return { status: md5 ? 200 : 404, body: new Uint8Array(), headers: { etag: `"${md5}"` } }
    }
    const content = this.vault.read(versionId)
    // An empty note is an empty array, which is truthy, so only a missing content gives 404.
    return { status: content ? 200 : 404, body: content ?? new Uint8Array() }
  }
}

/** As much of a response as the sync reads; a real one ends its reading in its own time. */
function toResponse({ status, body, headers = {} }: Answer): Response {
  const response = {
    ok: status < 300,
    status,
    statusText: '',
    headers: new Headers(headers),
    // The slice is a copy with a buffer of exactly its own length, so a reader cannot change what
    // the server holds.
    arrayBuffer: async () => body.slice().buffer,
    text: async () => new TextDecoder().decode(body),
  }
  return response as unknown as Response
}
