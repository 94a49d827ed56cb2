import { asText, isRecord, parseJson } from '@/foundation/values/json-values'

type PointerButton = 'left' | 'middle' | 'right'

/** What the user does to the remote screen, in its pixels. */
export type DesktopInputMessage =
  | { t: 'move'; x: number; y: number }
  | { t: 'down' | 'up'; b: PointerButton; x: number; y: number }
  | { t: 'wheel'; dx: number; dy: number; x: number; y: number }
  | { t: 'key'; key: string; down: boolean }
  | { t: 'text'; text: string }

/** `closed` comes back by itself, `gone` never does. */
export type InputState = 'connecting' | 'open' | 'closed' | 'gone'

interface InputSocketOptions {
  /** As the last heartbeat told it. */
  getUrl: () => string | undefined
  onState: (state: InputState, detail?: string) => void
  onError: (text: string) => void
}

const INPUT_CLOSE_RETRY_LATER = 4401
const INPUT_CLOSE_GONE = 4404
const INPUT_CLOSE_RETRY_NOW = 4408

const usualDelayMs = (failures: number) => Math.min(15_000, 1000 * 2 ** Math.min(failures, 4))

/** Carries the user's input to the remote screen, and comes back after every loss. */
export class DesktopInputSocket {
  private socket: WebSocket | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  private failures = 0
  private isOver = false

  constructor(private readonly options: InputSocketOptions) {}

  /** Does nothing while there is a socket, or one is to come. */
  connect(): void {
    const { getUrl, onState } = this.options
    const url = getUrl()
    if (this.isOver || this.socket || this.timer || !url) return
    onState('connecting')
    const socket = new WebSocket(url)
    this.socket = socket
    socket.onopen = () => {
      this.failures = 0
      onState('open')
    }
    socket.onmessage = ({ data }) => this.receive(parseJson(String(data)))
    socket.onclose = ({ code, reason }) => {
      if (this.socket !== socket) return
      this.socket = null
      this.afterClose(code, reason)
    }
  }

  /** Dropped while the line is down: what the user did then is no use later. */
  send(message: DesktopInputMessage): void {
    if (this.socket?.readyState === WebSocket.OPEN) this.socket.send(JSON.stringify(message))
  }

  dispose(): void {
    this.isOver = true
    clearTimeout(this.timer)
    this.socket?.close(1000)
    this.socket = null
  }

  private receive(message: unknown): void {
    if (!isRecord(message) || message.t !== 'error') return
    this.options.onError(`${asText(message.code) || 'error'}: ${asText(message.message) ?? ''}`)
  }

  private afterClose(code: number, reason: string): void {
    const { onState } = this.options
    if (code === INPUT_CLOSE_GONE) {
      this.isOver = true
      onState('gone', reason || 'screen not found')
      return
    }
    onState('closed', reason ? `${code} ${reason}` : String(code))
    this.failures += 1
    this.timer = setTimeout(() => {
      this.timer = undefined
      this.connect()
    }, this.delayAfter(code))
  }

  private delayAfter(code: number): number {
    if (code === INPUT_CLOSE_RETRY_NOW) return 0
    return code === INPUT_CLOSE_RETRY_LATER ? 3000 : usualDelayMs(this.failures)
  }
}
