import { jitteredBackoffMs } from '../http/backoff'
import type { CloudAuth } from '../http/client-headers'
import { serverSocketUrl } from '../http/server-url'
import {
  type ChatNotifyEgressChange,
  type ChatNotifySessionUpdate,
  parseChatNotifyMessage,
} from './notify-messages'

export type ChatNotifyStatus =
  'idle' | 'connecting' | 'ready' | 'offline' | 'replaced' | 'auth-rejected'

export interface ChatNotifyOptions {
  getAuth(): CloudAuth | null
  onSessionUpdated(update: ChatNotifySessionUpdate): void
  onEgressChanged?(change: ChatNotifyEgressChange): void
  onReady?(): void
  onAuthRejected?(accessToken: string): void
  onStatus?(status: ChatNotifyStatus): void
}

const CHAT_NOTIFY_PING_MS = 45_000
const CHAT_NOTIFY_BACKOFF_BASE_MS = 1000
const CHAT_NOTIFY_BACKOFF_MAX_MS = 30_000
/** Another connection of this device took over; coming back sooner would throw it out in turn. */
const REPLACED_CLOSE_CODE = 4000
const CHAT_NOTIFY_REPLACED_RETRY_MS = 300_000

export function chatNotifyUrl(webUrl: string, deviceId?: string): string {
  const url = serverSocketUrl(webUrl, '/chat-notify/v1')
  if (deviceId) url.searchParams.set('device_id', deviceId)
  return url.href
}

/** Keeps one socket open through which the server tells of changed chats. */
export class ChatNotifyClient {
  private running = false
  private status: ChatNotifyStatus = 'idle'
  private socket: WebSocket | null = null
  private attempt = 0
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined
  private pingTimer: ReturnType<typeof setInterval> | undefined
  private lastToken: string | undefined
  private rejectedToken: string | undefined

  constructor(private readonly options: ChatNotifyOptions) {}

  start(): void {
    this.running = true
    this.sync()
  }

  /** Forgets a refused token too: the next start tries it again. */
  stop(): void {
    this.running = false
    this.goIdle()
  }

  getStatus(): ChatNotifyStatus {
    return this.status
  }

  isReady(): boolean {
    return this.status === 'ready'
  }

  /** Brings the socket in line with the sign-in; to be called whenever that may have changed. */
  sync(): void {
    if (!this.running) return
    const auth = this.options.getAuth()
    if (!auth?.accessToken || !auth.webUrl) {
      this.goIdle()
      return
    }
    if (auth.accessToken !== this.lastToken) {
      this.closeSocket()
      this.forgetAttempts()
      this.lastToken = auth.accessToken
    }
    const isWaiting = this.socket !== null || this.reconnectTimer !== undefined
    if (isWaiting || auth.accessToken === this.rejectedToken) return
    this.connect(auth)
  }

  private goIdle(): void {
    this.closeSocket()
    this.forgetAttempts()
    this.setStatus('idle')
  }

  private forgetAttempts(): void {
    this.lastToken = undefined
    this.rejectedToken = undefined
    this.attempt = 0
    clearTimeout(this.reconnectTimer)
    this.reconnectTimer = undefined
  }

  private connect({ webUrl, deviceId, accessToken }: CloudAuth): void {
    let socket: WebSocket
    try {
      socket = new WebSocket(chatNotifyUrl(webUrl, deviceId))
    } catch {
      this.reconnectLater('offline')
      return
    }
    this.socket = socket
    this.setStatus('connecting')

    const whileCurrent =
      <SocketEvent>(handle: (event: SocketEvent) => void) =>
      (event: SocketEvent) => {
        if (this.socket === socket) handle(event)
      }
    socket.onopen = whileCurrent(() => {
      socket.send(JSON.stringify({ op: 'auth', accessToken }))
    })
    socket.onmessage = whileCurrent(({ data }: MessageEvent) => this.receive(data, accessToken))
    socket.onclose = whileCurrent(({ code }: CloseEvent) => {
      this.dropSocket()
      if (accessToken === this.rejectedToken) return
      if (code === REPLACED_CLOSE_CODE)
        this.reconnectLater('replaced', CHAT_NOTIFY_REPLACED_RETRY_MS)
      else this.reconnectLater('offline')
    })
  }

  private receive(data: unknown, token: string): void {
    const message = parseChatNotifyMessage(data)
    switch (message?.type) {
      case 'ready':
        this.attempt = 0
        this.setStatus('ready')
        this.startPinging()
        this.options.onReady?.()
        break
      case 'session.updated':
        this.options.onSessionUpdated(message)
        break
      case 'egress.changed':
        this.options.onEgressChanged?.(message)
        break
      case 'error':
        if (message.code !== 'AUTH_FAILED') break
        this.rejectedToken = token
        this.setStatus('auth-rejected')
        this.options.onAuthRejected?.(token)
    }
  }

  private startPinging(): void {
    clearInterval(this.pingTimer)
    this.pingTimer = setInterval(() => {
      const { socket } = this
      if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify({ op: 'ping' }))
    }, CHAT_NOTIFY_PING_MS)
  }

  private reconnectLater(status: ChatNotifyStatus, waitMs?: number): void {
    const wait =
      waitMs ??
      jitteredBackoffMs(this.attempt, CHAT_NOTIFY_BACKOFF_BASE_MS, CHAT_NOTIFY_BACKOFF_MAX_MS)
    this.attempt++
    this.reconnectTimer = setTimeout(() => {
      this.reconnectTimer = undefined
      this.sync()
    }, wait)
    this.setStatus(status)
  }

  private closeSocket(): void {
    const socket = this.socket
    this.dropSocket()
    socket?.close(1000, 'client closed')
  }

  private dropSocket(): void {
    this.socket = null
    clearInterval(this.pingTimer)
  }

  private setStatus(status: ChatNotifyStatus): void {
    if (status === this.status) return
    this.status = status
    this.options.onStatus?.(status)
  }
}
