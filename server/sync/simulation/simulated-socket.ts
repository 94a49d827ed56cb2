import type { SeededRandom } from '@/foundation/values/seeded-random'
import type { SessionLink, TransferSession } from '../transfer-session'
import type { VirtualTime } from './virtual-time'

/** How bad the connections are; each a probability. */
export interface Weather {
  /** A request or its answer is lost. */
  loss: number
  /** It vanishes, and nobody hears of that. */
  silence: number
  /** It arrives much later. */
  delay: number
  /** The server answers with a failure. */
  refusal: number
}

type Message = string | Uint8Array<ArrayBuffer>

const BROKEN = 1006

/** The client's end of a web socket, which may break at any message. */
export class SimulatedSocket {
  readonly OPEN = 1
  readyState = 0
  bufferedAmount = 0
  binaryType = ''
  onopen: () => void = () => undefined
  onerror: () => void = () => undefined
  onmessage: (event: { data: string | ArrayBuffer }) => void = () => undefined
  onclose: (event: { code: number; reason: string }) => void = () => undefined
  private session: TransferSession | undefined
  private readonly latency: number
  /** Nothing arrives any more, at either end. */
  private isDead = false

  readonly serverEnd: SessionLink = {
    send: (data) =>
      this.carry(() => {
        const message = { data: typeof data === 'string' ? data : data.buffer }
        if (this.isHeard()) this.onmessage(message)
      }),
    close: (code, reason) => this.carry(() => this.end(code, reason)),
  }

  constructor(
    private readonly time: VirtualTime,
    private readonly random: SeededRandom,
    private readonly weather: () => Weather,
    /** A killed app hears nothing any more. */
    private readonly isHeard: () => boolean,
  ) {
    this.latency = random.below(50)
  }

  connect(session: TransferSession): void {
    this.session = session
    this.time.after(this.latency, () => {
      this.readyState = this.OPEN
      if (this.isHeard()) this.onopen()
    })
  }

  send(data: Message): void {
    this.carry(() => void this.session?.receive(data))
  }

  close(code: number): void {
    if (code !== 1000 && code < 3000) throw new Error(`A web page cannot close with ${code}`)
    if (this.readyState >= 2) return
    this.readyState = 2
    this.time.after(this.latency, () => this.end(code, ''))
  }

  /** The latency never changes, so that messages keep their order. */
  private carry(arrive: () => void): void {
    const isBreaking = this.random.chance(this.weather().loss)
    this.isDead ||= this.random.chance(this.weather().silence)
    const { isDead } = this
    this.time.after(this.latency, () => {
      if (this.readyState === 3 || isDead) return
      if (isBreaking) this.end(BROKEN, '')
      else arrive()
    })
  }

  private end(code: number, reason: string): void {
    if (this.readyState === 3) return
    this.readyState = 3
    if (this.isHeard()) this.onclose({ code, reason })
  }
}
