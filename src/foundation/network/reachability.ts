import { type Listener, Listeners } from '../state/listeners'

export type Reachability = 'unknown' | 'online' | 'offline'

export interface NetworkStatusState {
  reachability: Reachability
  /** The network has been away for long enough to say so. */
  showBanner: boolean
}

/** Where the monitor gets its knowledge from. */
interface ReachabilitySource {
  probe: () => Promise<Reachability>
  /** Tells of changes until the returned function is called. */
  follow: (onChange: (reachability: Reachability) => void) => () => void
  bannerDelayMs: number
  recheckMs: number
}

/** Whether the network is there. Starts with its first subscriber. */
export class NetworkReachabilityMonitor {
  private state: NetworkStatusState = { reachability: 'unknown', showBanner: false }
  private readonly listeners = new Listeners<NetworkStatusState>()
  private bannerTimer: ReturnType<typeof setTimeout> | undefined
  private end: (() => void) | undefined

  constructor(private readonly source: ReachabilitySource) {}

  readonly getState = (): NetworkStatusState => this.state

  readonly subscribe = (listener: Listener<NetworkStatusState>): (() => void) => {
    const unsubscribe = this.listeners.add(listener)
    listener(this.state)
    this.start()
    return unsubscribe
  }

  start(): void {
    if (this.end) return
    const unfollow = this.source.follow((reachability) => this.apply(reachability))
    const recheck = setInterval(() => void this.refresh(), this.source.recheckMs)
    this.end = () => {
      unfollow()
      clearInterval(recheck)
      clearTimeout(this.bannerTimer)
      this.bannerTimer = undefined
    }
    void this.refresh()
  }

  stop(): void {
    this.end?.()
    this.end = undefined
  }

  async refresh(): Promise<Reachability> {
    const reachability = await this.source.probe()
    this.apply(reachability)
    return reachability
  }

  private apply(reachability: Reachability): void {
    if (reachability === this.state.reachability) return
    clearTimeout(this.bannerTimer)
    this.change({ reachability, showBanner: false })
    if (reachability !== 'offline') return
    this.bannerTimer = setTimeout(
      () => this.change({ reachability, showBanner: true }),
      this.source.bannerDelayMs,
    )
  }

  private change(state: NetworkStatusState): void {
    this.state = state
    this.listeners.notify(state)
  }
}
