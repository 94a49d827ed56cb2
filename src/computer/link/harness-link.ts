import { isVersionAtLeast } from '@/api/account/server-version'
import {
  HARNESS_FIRST_FRAME_AUTH_VERSION,
  type HarnessFrame,
  harnessBackoffMs,
  harnessConnectUrl,
  isHarnessErrorPayload,
  makeHarnessFrame,
  parseHarnessFrame,
  withDeviceIdQuery,
  withQueryAuth,
} from '@/api/harness-frames'
import type { CloudAuth } from '@/api/http/client-headers'
import {
  HarnessRequestError,
  isTimeout,
  LINK_TEXTS,
  makeHarnessAbortError,
  normalizeHarnessError,
  refusalOf,
} from './harness-errors'
import type { LinkStatus } from './harness-records'
import { PendingRequests, type RequestOptions } from './pending-requests'

const HARNESS_PING_INTERVAL_MS = 15_000
/** Without a word for so many pings, a line is dead. */
const SILENT_PINGS = 2
/** How soon a line answers that has outlived the phone's sleep. */
const WAKE_ANSWER_MS = 4_000
/** How often a relay is asked whether it has learned to take the sign-in in the first frame. */
const FIRST_FRAME_AUTH_RECHECK_MS = 600_000
/** On a thin line, a long task may be on its way when the time for it is over. */
const LAST_CHANCE_MS = 16_000
const HARNESS_AUTH_ERROR_CODES = ['AUTH_MISSING', 'AUTH_INVALID', 'AUTH_EXPIRED', 'AUTH_INACTIVE']
const REMOTE_ACCESS_DENIED = 'REMOTE_ACCESS_DENIED'

export interface HarnessLinkOptions {
  /** What is wrong with the sign-in, or null. */
  checkAuth?: () => Promise<{ code: string } | null>
  serverVersion?: () => Promise<string | null>
}

interface HarnessLinkEvents {
  onStatus: (status: LinkStatus) => void
  /** Whatever is no answer to a request. */
  onFrame: (frame: HarnessFrame) => void
  /** A failure that belongs to no request. */
  onError: (text: string, code?: string) => void
  /** The relay has forgotten what this phone was bound to. */
  onSocketLost: () => void
}

/** One try to get a socket; a newer one, or the end of the link, makes it void. */
interface Attempt {
  auth: CloudAuth
  socket?: WebSocket
  isReady: boolean
  isFirstFrameAuth: boolean
  hasOpened: boolean
  /** How many frames have come. */
  heard: number
  /** When the last one came, or the try began. */
  heardAt: number
  /** The code of the last refusal. */
  refusal: string | null
  ready: () => void
  fail: (error: Error) => void
}

/** The socket to the relay: opened, kept alive, and opened again after every loss. */
export class HarnessLink {
  auth: CloudAuth | null = null
  /** Nothing reconnects. */
  isClosed = true
  private attempt: Attempt | null = null
  private connecting: Promise<void> | null = null
  private readonly pending = new PendingRequests()
  private pingTimer: ReturnType<typeof setInterval> | undefined
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined
  private reconnectAttempt = 0
  private authRejectedToken: string | null = null
  private firstFrameAuth = false
  private firstFrameCheckedAt = 0
  /** Some networks let a socket open only with the sign-in in its address. */
  private queryAuthNext = false
  private protocolVersion = 3
  private helloAccepted = false
  /** Not every relay does. */
  private answersPings = false

  constructor(
    private readonly options: HarnessLinkOptions,
    private readonly events: HarnessLinkEvents,
  ) {}

  get isLive(): boolean {
    const { attempt } = this
    return attempt?.isReady === true && attempt.socket?.readyState === WebSocket.OPEN
  }

  async connect(auth: CloudAuth): Promise<void> {
    this.auth = auth
    this.isClosed = false
    if (this.authRejectedToken === auth.accessToken) {
      this.events.onStatus('offline')
      throw new HarnessRequestError(LINK_TEXTS.signInAgain, 'AUTH_INVALID')
    }
    if (this.authRejectedToken) {
      this.authRejectedToken = null
      this.reconnectAttempt = 0
    }
    if (this.isLive) return
    this.connecting ??= this.open(auth)
    await this.connecting
  }

  /**
   * Connects without the pause before the next try. One under way may only just be failing. Where the
   * relay wants no other try, only the user begins one.
   */
  async connectNow(): Promise<void> {
    await this.connecting?.catch(() => undefined)
    if (this.auth && !this.isClosed) await this.connect(this.auth)
  }

  /** Ends the link until the next `connect`: what is still under way must not bring it back. */
  disconnect(): void {
    this.auth = null
    this.reconnectAttempt = 0
    this.close()
    this.events.onStatus('offline')
  }

  /** Gives up the socket, and whatever would bring another one. */
  private close(): void {
    this.isClosed = true
    clearInterval(this.pingTimer)
    clearTimeout(this.reconnectTimer)
    this.reconnectTimer = undefined
    const { attempt } = this
    this.attempt = null
    this.connecting = null
    attempt?.fail(makeHarnessAbortError())
    attempt?.socket?.close()
    this.pending.loseSocket(this.isClosed)
    this.events.onSocketLost()
  }

  async request(type: string, payload: unknown, options?: RequestOptions): Promise<HarnessFrame> {
    const { attempt } = this
    const heard = attempt?.heard
    if (this.isClosed) throw normalizeHarnessError(new Error('host_offline'))
    try {
      return await this.pending.add((id) => this.send(makeHarnessFrame(type, payload, id)), options)
    } catch (error) {
      if (isTimeout(error)) setTimeout(() => this.endIfSilent(attempt, heard), LAST_CHANCE_MS)
      throw error
    }
  }

  /**
   * The phone may have slept, and its line have died without a word. This finds out long before a message
   * has waited in vain. Whoever was away for a moment only may be sending a photo, which holds up every
   * answer on a thin line. A request under way has its own time limit.
   */
  checkLine(): void {
    const { attempt } = this
    if (!attempt || !this.isLive || !this.answersPings || this.pending.isWaiting) return
    const { heard, heardAt } = attempt
    if (Date.now() - heardAt < SILENT_PINGS * HARNESS_PING_INTERVAL_MS) return
    this.send(makeHarnessFrame('ping'))
    setTimeout(() => this.endIfSilent(attempt, heard), WAKE_ANSWER_MS)
  }

  /** Where the network was changed, a socket may be dead for many minutes before anybody says so. */
  private endIfSilent(attempt: Attempt | null, heard: number | undefined): void {
    if (!attempt || attempt !== this.attempt || attempt.heard !== heard) return
    attempt.socket?.close()
    this.afterClose(attempt)
  }

  /** The computer is bound again. */
  repeatLost(computerId: string): void {
    this.pending.repeatLost(computerId)
  }

  /** The user has taken this message back. */
  giveUp(intentId: string): void {
    this.pending.giveUp(intentId)
  }

  send(frame: HarnessFrame): void {
    if (!this.isLive) throw new Error('host_offline')
    this.attempt?.socket?.send(JSON.stringify(frame))
  }

  private open(auth: CloudAuth): Promise<void> {
    clearTimeout(this.reconnectTimer)
    this.reconnectTimer = undefined
    const opened = new Promise<void>((ready, fail) => {
      const attempt: Attempt = {
        auth,
        isReady: false,
        isFirstFrameAuth: false,
        hasOpened: false,
        heard: 0,
        heardAt: Date.now(),
        refusal: null,
        ready,
        fail,
      }
      this.attempt = attempt
      this.events.onStatus('connecting')
      void this.openSocket(attempt)
    })
    const settle = () => {
      if (this.connecting === opened) this.connecting = null
    }
    opened.then(settle, settle)
    return opened
  }

  private async openSocket(attempt: Attempt): Promise<void> {
    const { accessToken, deviceId, webUrl } = attempt.auth
    const isFirstFrameAuth = !this.queryAuthNext && (await this.relaySupportsFirstFrameAuth())
    if (this.attempt !== attempt) return
    const url = harnessConnectUrl(webUrl)
    const socket = new WebSocket(
      isFirstFrameAuth
        ? withDeviceIdQuery(url, deviceId)
        : withQueryAuth(url, accessToken, deviceId),
    )
    Object.assign(attempt, { socket, isFirstFrameAuth })
    socket.onopen = () => {
      attempt.hasOpened = true
      if (isFirstFrameAuth) socket.send(JSON.stringify(makeHarnessFrame('auth', { accessToken })))
      else {
        this.queryAuthNext = false
        this.becomeReady(attempt)
      }
    }
    socket.onmessage = ({ data }) => {
      const frame = parseHarnessFrame(String(data))
      if (!frame || this.attempt !== attempt) return
      attempt.heard += 1
      attempt.heardAt = Date.now()
      if (attempt.isReady) this.receive(frame)
      else this.receiveBeforeReady(attempt, frame)
    }
    socket.onclose = () => {
      if (this.attempt === attempt) this.afterClose(attempt)
    }
  }

  private async relaySupportsFirstFrameAuth(): Promise<boolean> {
    const { serverVersion } = this.options
    const isFresh = Date.now() - this.firstFrameCheckedAt < FIRST_FRAME_AUTH_RECHECK_MS
    if (this.firstFrameAuth || !serverVersion || isFresh) return this.firstFrameAuth
    this.firstFrameCheckedAt = Date.now()
    const version = await serverVersion().catch(() => null)
    if (!version) this.firstFrameCheckedAt = 0
    this.firstFrameAuth = isVersionAtLeast(version, HARNESS_FIRST_FRAME_AUTH_VERSION)
    return this.firstFrameAuth
  }

  private becomeReady(attempt: Attempt): void {
    if (this.attempt !== attempt || attempt.isReady) return
    attempt.isReady = true
    this.helloAccepted = false
    const { protocolVersion } = this
    const { deviceId } = attempt.auth
    this.send(makeHarnessFrame('client.hello', { deviceId, client: 'mobile', protocolVersion }))
    this.watchLine(attempt)
    this.events.onStatus('online')
    attempt.ready()
    this.pending.repeatLost()
  }

  /** A request that waits has its own time limit: its answer may be a big file on a thin line. */
  private watchLine(attempt: Attempt): void {
    let { heard } = attempt
    let sinceHeard = 0
    const ping = () => {
      if (!this.isLive) return
      if (heard !== attempt.heard || this.pending.isWaiting) sinceHeard = 0
      heard = attempt.heard
      // Every relay answers the greeting.
      const isDue = this.answersPings || !this.helloAccepted
      if (isDue && sinceHeard >= SILENT_PINGS) {
        this.endIfSilent(attempt, heard)
        return
      }
      sinceHeard += 1
      this.send(makeHarnessFrame('ping'))
    }
    ping()
    clearInterval(this.pingTimer)
    this.pingTimer = setInterval(ping, HARNESS_PING_INTERVAL_MS)
  }

  private receiveBeforeReady(attempt: Attempt, { type, payload }: HarnessFrame): void {
    if (type === 'auth.ok') this.becomeReady(attempt)
    if (type !== 'error') return
    attempt.refusal = isHarnessErrorPayload(payload) ? payload.code : ''
    if (attempt.refusal !== REMOTE_ACCESS_DENIED) return
    this.isClosed = true
    this.events.onError(LINK_TEXTS.remoteAccessDenied, REMOTE_ACCESS_DENIED)
  }

  private receive(frame: HarnessFrame): void {
    const { type, payload } = frame
    if (type === 'pong') this.answersPings = true
    if (this.pending.settle(frame)) return
    if (type === 'ping') this.send(makeHarnessFrame('pong'))
    else if (type === 'error') this.receiveError(payload)
    else {
      if (type === 'presence.snapshot') {
        this.reconnectAttempt = 0
        this.helloAccepted = true
      }
      this.events.onFrame(frame)
    }
  }

  private receiveError(payload: unknown): void {
    const { code, message, payload: told } = refusalOf(payload)
    if (code === 'protocol_mismatch' && !this.helloAccepted && this.protocolVersion > 2) {
      this.protocolVersion = 2
      this.attempt?.socket?.close()
      return
    }
    if (code === 'host_access_changed') {
      this.events.onFrame(makeHarnessFrame('host_access_changed', payload))
      return
    }
    this.events.onError(message, code || undefined)
    // Another try would only push out one of the two that are connected.
    if (code === 'remote_quota' || /remote client limit/i.test(told?.message ?? '')) {
      this.close()
      this.events.onStatus('offline')
    }
  }

  private afterClose(attempt: Attempt): void {
    const { isReady, isFirstFrameAuth, hasOpened, refusal, auth } = attempt
    this.attempt = null
    this.pending.loseSocket(this.isClosed)
    this.events.onSocketLost()
    this.events.onStatus('offline')
    const isDenied = refusal === REMOTE_ACCESS_DENIED
    attempt.fail(
      isDenied
        ? new HarnessRequestError(LINK_TEXTS.remoteAccessDenied, REMOTE_ACCESS_DENIED)
        : new Error(LINK_TEXTS.connectFailed),
    )
    if (isFirstFrameAuth && !hasOpened) this.queryAuthNext = true
    if (this.isClosed) return
    const isSignInDoubtful =
      !isReady &&
      (HARNESS_AUTH_ERROR_CODES.includes(refusal ?? '') || !(isFirstFrameAuth && hasOpened))
    if (isSignInDoubtful) void this.checkAuthThenReconnect(auth.accessToken)
    else this.scheduleReconnect()
  }

  private scheduleReconnect(): void {
    if (this.isClosed || this.reconnectTimer) return
    this.reconnectTimer = setTimeout(() => {
      this.reconnectTimer = undefined
      if (!this.isClosed && this.auth) this.connect(this.auth).catch(() => undefined)
    }, harnessBackoffMs(this.reconnectAttempt))
    this.reconnectAttempt += 1
  }

  private async checkAuthThenReconnect(token: string): Promise<void> {
    const failure = await this.options.checkAuth?.().catch(() => null)
    if (this.isClosed || this.auth?.accessToken !== token) return
    if (failure) {
      this.authRejectedToken = token
      this.events.onError(LINK_TEXTS.signInAgain, failure.code)
    } else this.scheduleReconnect()
  }
}
