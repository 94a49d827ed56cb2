import type { WebSocket } from 'ws'
import { type HarnessFrame, makeHarnessFrame, parseHarnessFrame } from '@/api/harness-frames'
import { asPlainObject, asText, type JsonObject } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import type { Computers } from './computers'
import { HostRefusal } from './host/host-refusal'
import type { HostNews, SimulatedHost } from './host/simulated-host'

const PROTOCOL_VERSIONS = [2, 3]
/** How many phones and pages may be connected to the computers of an account. */
const MAX_PHONES = 2
const PING_MS = 30_000
const SILENT_MS = 45_000

/** One installation of the app, over all its sockets. */
interface Phone {
  id: string
  account: Account
  socket: WebSocket
  host?: SimulatedHost
  /** The sessions whose news it wants. */
  sessions: Set<string>
}

/** Tests ask it to let a phone wait. */
interface RelayDelay {
  type: string
  delayMs: number
}

/** Passes frames between the phones of an account and its computers. */
export class Relay {
  private readonly phones = new Map<string, Phone>()
  readonly delays: RelayDelay[] = []

  constructor(
    private readonly core: ServerCore,
    private readonly computers: Computers,
  ) {
    computers.news.add(({ account, host, news }) => this.passOn(account, host, news))
  }

  connect(socket: WebSocket, url: URL): void {
    const phoneId = url.searchParams.get('device_id') ?? ''
    const token = url.searchParams.get('access_token')
    let heardAt = Date.now()
    const watch = setInterval(() => {
      if (Date.now() - heardAt > SILENT_MS) socket.terminate()
      else send(socket, 'ping')
    }, PING_MS)
    socket.on('close', () => clearInterval(watch))

    let phone: Phone | undefined
    let account = token ? this.admit(socket, token) : undefined
    socket.on('message', (data) => {
      heardAt = Date.now()
      const frame = parseHarnessFrame(String(data))
      if (!frame) return
      const payload = asPlainObject(frame.payload) ?? {}
      if (frame.type === 'ping') send(socket, 'pong')
      else if (!account) {
        if (frame.type !== 'auth') return
        account = this.admit(socket, asText(payload.accessToken))
        if (account) send(socket, 'auth.ok')
      } else if (frame.type === 'client.hello') {
        phone = this.greet({ id: phoneId, account, socket, sessions: new Set() }, payload)
      } else if (phone) void this.answer(phone, frame, payload)
    })
  }

  /** The line breaks; the phone will come back. */
  cut(accountId: string): void {
    for (const phone of this.phonesOf(accountId)) phone.socket.terminate()
  }

  private phonesOf(accountId: string): Phone[] {
    return [...this.phones.values()].filter(({ account }) => account.id === accountId)
  }

  private admit(socket: WebSocket, token?: string): Account | undefined {
    try {
      return this.core.accounts.authenticate(token).account
    } catch (error) {
      const { code, message } = error as ApiError
      send(socket, 'error', { code, message })
      socket.close()
      return undefined
    }
  }

  private greet(phone: Phone, { protocolVersion }: JsonObject): Phone | undefined {
    const { id, account, socket } = phone
    const refuse = (code: string) => send(socket, 'error', { code, message: code })
    if (!PROTOCOL_VERSIONS.includes(Number(protocolVersion))) {
      refuse('protocol_mismatch')
      return undefined
    }
    const others = this.phonesOf(account.id).filter((other) => other.id !== id)
    if (others.length >= MAX_PHONES) {
      refuse('remote_quota')
      return undefined
    }
    const key = `${account.id}/${id}`
    this.phones.get(key)?.socket.close()
    this.phones.set(key, phone)
    socket.on('close', () => {
      if (this.phones.get(key) === phone) this.phones.delete(key)
    })
    const hosts = this.computers.of(account).flatMap((host) => (host.isOnline ? host.presence : []))
    send(socket, 'presence.snapshot', { hosts })
    return phone
  }

  private async answer(phone: Phone, frame: HarnessFrame, payload: JsonObject): Promise<void> {
    const { type, id } = frame
    // That the phone is there is all it tells.
    if (type === 'pong') return
    if (type === 'session.close') {
      phone.sessions.delete(String(payload.sessionId))
      return
    }
    const delay = this.delays.findIndex((one) => one.type === type)
    const [late] = delay < 0 ? [] : this.delays.splice(delay, 1)
    const reply = (answerType: string, answer: unknown) => {
      // A short loss of the line costs no answer: it goes to where the phone is by now.
      const now = this.phones.get(`${phone.account.id}/${phone.id}`) ?? phone
      const tell = () => send(now.socket, answerType, answer, id)
      if (late) setTimeout(tell, late.delayMs).unref()
      else tell()
    }
    try {
      const [answerType, answer] = await this.core.state.writes.during(async () =>
        type === 'host.bind'
          ? ['host.bind.result', await this.bind(phone, payload)]
          : this.ask(phone, type, payload),
      )
      reply(answerType, answer)
    } catch (error) {
      if (error instanceof HostRefusal) {
        const { code, message, details } = error
        reply('error', { code, message, ...details })
      } else if (error instanceof ApiError) {
        // It is done, but not on the disk: the phone asks again.
        reply('error', { code: 'host_timeout', message: 'host_timeout' })
      } else {
        console.error(`${type} failed:`, error)
        reply('error', { code: 'internal', message: 'internal' })
      }
    }
  }

  private async bind(phone: Phone, { deviceId, proof }: JsonObject) {
    const host = this.computers.of(phone.account).find(({ record }) => record.deviceId === deviceId)
    if (!host?.isOnline) throw new HostRefusal('host_offline')
    await this.computers.passwordOf(host)?.check(proof, phone.id)
    if (phone.host !== host) phone.sessions.clear()
    phone.host = host
    return { deviceId, catalog: host.catalog }
  }

  private ask(phone: Phone, type: string, payload: JsonObject): [type: string, answer: unknown] {
    const { host } = phone
    if (!host) throw new HostRefusal('not_bound')
    if (!host.isOnline) throw new HostRefusal('host_offline')
    const answer = host.answer(phone.id, type, payload)
    const opens = type === 'session.open' || type === 'session.create'
    if (!opens)
      return [type === 'session.setChatPrefs' ? 'session.snapshot' : `${type}.result`, answer]
    phone.sessions.add((answer as { session: { id: string } }).session.id)
    return ['session.snapshot', answer]
  }

  private passOn(account: Account, host: SimulatedHost, { type, sessionId, payload }: HostNews) {
    // Phones take it for what the computer has.
    if (type === 'session.snapshot') this.core.state.flush()
    for (const phone of this.phonesOf(account.id)) {
      if (type === 'presence') {
        const { deviceId } = host.record
        const news = host.isOnline ? { host: host.presence } : { deviceId, online: false }
        if (!host.isOnline && phone.host === host) phone.host = undefined
        send(phone.socket, 'presence.update', news)
      } else if (phone.host === host && (!sessionId || phone.sessions.has(sessionId))) {
        send(phone.socket, type, payload)
      }
    }
  }

  /** Its password or its settings have changed at the computer itself. */
  unbind(account: Account, host: SimulatedHost): void {
    const code = 'host_access_changed'
    for (const phone of this.phonesOf(account.id)) {
      if (phone.host !== host) continue
      phone.host = undefined
      const { deviceId } = host.record
      send(phone.socket, 'error', { code, message: code, deviceId })
    }
  }
}

function send(socket: WebSocket, type: string, payload?: unknown, id?: string): void {
  socket.send(JSON.stringify(makeHarnessFrame(type, payload, id)))
}
