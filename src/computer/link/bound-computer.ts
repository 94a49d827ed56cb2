import { harnessBackoffMs } from '@/api/harness-frames'
import { asText, isRecord, type JsonObject } from '@/foundation/values/json-values'
import { applyCatalogPatch } from './catalog-changes'
import { bindWithProof } from './computer-binding'
import { readCatalog, readComputer } from './harness-answers'
import {
  HarnessRequestError,
  harnessAccessErrorText,
  isRefusal,
  LINK_TEXTS,
  normalizeHarnessError,
} from './harness-errors'
import type { HarnessLink } from './harness-link'
import type {
  CatalogPatch,
  HarnessCatalog,
  HarnessHost,
  HarnessPasswordPrompt,
} from './harness-records'
import type { RequestOptions } from './pending-requests'

const HOST_BIND_TIMEOUT_MS = 22_000

interface BoundComputerEvents {
  /** The computers that are there. */
  onPresence: (hosts: HarnessHost[]) => void
  onCatalog: (catalog: HarnessCatalog) => void
  /** Told once, until the computer is back or the user tries it again. */
  onOffline: (computerId: string, name: string) => void
  /** `isOther`: than the one that was bound last. */
  onBound: (isOther: boolean) => void
  onPasswordSettled: (computerId: string) => void
}

interface BoundOptions extends Pick<RequestOptions, 'timeLimitMs' | 'signal' | 'intentId'> {
  /** Only this computer may get it; the user may have gone to another one. */
  computerId?: string
  /** The app asks by itself: no reason to trouble the user with a password sheet. */
  isUnasked?: boolean
  /** Whoever gets it twice does it twice. */
  isOnce?: boolean
}

/** Which of the user's computers the relay passes this phone's requests to, through every loss. */
export class BoundComputer {
  boundDeviceId: string | null = null
  preferredHostId: string | null = null
  catalog: HarnessCatalog | null = null
  private hosts: HarnessHost[] = []
  private attachedHostName: string | null = null
  /** Was bound last, and is still before the user. */
  private subscribedHostId: string | null = null
  private readonly announcedOffline = new Set<string>()
  private readonly bindInflight = new Map<string, Promise<HarnessCatalog>>()
  /** Whose password the user did not want to give. */
  private readonly declinedComputers = new Set<string>()
  /** They may overtake the answer to the binding, which then says how things were before. */
  private patchesWhileBinding: CatalogPatch[] | null = null
  private rebindTimer: ReturnType<typeof setTimeout> | undefined
  private failedBinds = 0

  constructor(
    private readonly link: HarnessLink,
    private readonly events: BoundComputerEvents,
    /** Resolves to null when the user gives up. */
    private readonly promptPassword?: (prompt: HarnessPasswordPrompt) => Promise<string | null>,
  ) {}

  get online(): HarnessHost[] {
    return this.hosts.filter(({ online }) => online)
  }

  /** Binds the computer that the user chose. */
  bind(computerId: string): Promise<HarnessCatalog> {
    this.declinedComputers.delete(computerId)
    return this.bindPreferred(computerId)
  }

  /** Tries a computer that had gone offline. */
  async recheck(computerId: string): Promise<HarnessCatalog> {
    this.announcedOffline.delete(computerId)
    this.preferredHostId = computerId
    await this.connectAgain()
    return this.bind(computerId)
  }

  /** The relay has forgotten with it whom this phone was bound to. */
  loseSocket(): void {
    this.boundDeviceId = null
  }

  /** Until the link is up again. */
  rest(): void {
    this.catalog = null
    this.failedBinds = 0
    clearTimeout(this.rebindTimer)
  }

  /** Sends a request to the bound computer, which may have to be bound first. */
  async boundRequest<Answer>(
    type: string,
    payload: unknown,
    { isUnasked = false, isOnce = false, computerId, ...options }: BoundOptions = {},
  ): Promise<Answer> {
    const request = async () => {
      await this.ensureBound(isUnasked)
      if (computerId && computerId !== this.boundDeviceId) {
        throw normalizeHarnessError(new Error('host_offline'))
      }
      const repeatFor = isOnce ? null : this.boundDeviceId
      return this.link.request(type, payload, { ...options, repeatFor })
    }
    const answer = await request().catch((error) => {
      if (!(error instanceof HarnessRequestError) || error.code !== 'not_bound') throw error
      this.boundDeviceId = null
      return request()
    })
    return answer.payload as Answer
  }

  takeCatalog(catalog: HarnessCatalog): HarnessCatalog {
    this.catalog = catalog
    const computer = this.hosts.find(({ deviceId }) => deviceId === catalog.hostDeviceId)
    if (computer) this.attachedHostName = computer.deviceName
    this.events.onCatalog(catalog)
    return catalog
  }

  takePatch(patch: CatalogPatch): void {
    this.patchesWhileBinding?.push(patch)
    if (this.catalog) this.takeCatalog(applyCatalogPatch(this.catalog, patch))
  }

  receiveComputers(hosts: HarnessHost[]): void {
    this.hosts = hosts
    this.events.onPresence(this.online)
    const { preferredHostId } = this
    const isThere = this.online.some(({ deviceId }) => deviceId === preferredHostId)
    if (preferredHostId && !isThere && this.attachedHostName) this.loseComputer(preferredHostId)
    this.rebindPreferred()
  }

  receiveComputer({ online, ...update }: JsonObject): void {
    const deviceId = asText(update.deviceId)
    const computer = readComputer(update.host)
    const others = (id?: string) => this.hosts.filter((known) => known.deviceId !== id)
    if (online === false && deviceId) {
      const watched = [this.boundDeviceId, this.preferredHostId, this.catalog?.hostDeviceId]
      const isWatched = watched.includes(deviceId)
      const name = this.hostName(deviceId)
      this.hosts = others(deviceId)
      if (isWatched) this.loseComputer(deviceId, name)
    } else if (computer) {
      this.hosts = [...others(computer.deviceId), computer]
      if (computer.deviceId === this.preferredHostId) this.attachedHostName = computer.deviceName
    }
    this.events.onPresence(this.online)
    this.rebindPreferred()
  }

  /** Its password or its settings are others now. */
  receiveAccessChange({ deviceId }: JsonObject): void {
    if ((asText(deviceId) ?? this.boundDeviceId) !== this.boundDeviceId) return
    this.boundDeviceId = null
    this.rebindPreferred()
  }

  /** Nobody waits for it any more, but the relay has gone over to that computer. */
  receiveLateBinding(answer: JsonObject): void {
    const deviceId = asText(answer.deviceId)
    if (!deviceId) return
    if (deviceId !== this.boundDeviceId) {
      this.boundDeviceId = null
      this.rebindPreferred()
      return
    }
    // Asked twice, as the line broke: what the first answer said may have been out of date by then.
    const told = catalogIn(answer, deviceId)
    if (told && told.catalogEpoch > (this.catalog?.catalogEpoch ?? 0)) this.takeCatalog(told)
  }

  private async connectAgain(): Promise<void> {
    const { auth, isLive } = this.link
    if (!auth) throw new Error(LINK_TEXTS.connectFirst)
    if (!isLive) await this.link.connect(auth)
  }

  private async ensureBound(isUnasked: boolean): Promise<void> {
    if (!this.link.auth) throw new Error(LINK_TEXTS.chooseComputer)
    if (!this.link.isLive) {
      // Only the user begins another try where the relay wants none.
      if (isUnasked && this.link.isClosed) throw normalizeHarnessError(new Error('host_offline'))
      this.boundDeviceId = null
      await this.link.connect(this.link.auth)
    }
    // While another computer is being bound, nobody knows which of the two would get it.
    const binding = this.bindInflight.get(this.preferredHostId ?? '')
    if (this.boundDeviceId) await binding?.catch(() => undefined)
    if (this.boundDeviceId) return
    const [only, ...others] = this.hosts
    const computerId = this.preferredHostId ?? (others.length === 0 ? only?.deviceId : undefined)
    if (!computerId) throw new Error(LINK_TEXTS.chooseComputer)
    await (isUnasked ? this.bindPreferred(computerId) : this.bind(computerId))
  }

  private rebindPreferred(): void {
    const { link, boundDeviceId, preferredHostId } = this
    const isKnown = this.hosts.some(({ deviceId }) => deviceId === preferredHostId)
    if (link.isClosed || !link.isLive || boundDeviceId || !preferredHostId || !isKnown) return
    this.bindPreferred(preferredHostId).catch(() => undefined)
  }

  private bindPreferred(computerId: string): Promise<HarnessCatalog> {
    this.preferredHostId = computerId
    const inFlight = this.bindInflight.get(computerId)
    if (inFlight) return inFlight
    const bound = this.bindOnce(computerId).finally(() => this.bindInflight.delete(computerId))
    this.bindInflight.set(computerId, bound)
    bound.catch((error) => this.afterFailedBind(computerId, error))
    return bound
  }

  private afterFailedBind(computerId: string, error: unknown): void {
    const isOpenQuestion = error instanceof HarnessRequestError && !isRefusal(error)
    const before = this.subscribedHostId
    if (before && before !== computerId && this.preferredHostId === computerId) {
      // The screen still shows the computer from before.
      this.preferredHostId = before
      if (isOpenQuestion) this.boundDeviceId = null
      else this.rebindPreferred()
    }
    if (isOpenQuestion) this.rebindLater()
  }

  /** The line may be fine by then, and no news of the computer would bring the binding back. */
  private rebindLater(): void {
    clearTimeout(this.rebindTimer)
    this.rebindTimer = setTimeout(() => this.rebindPreferred(), harnessBackoffMs(this.failedBinds))
    this.failedBinds += 1
  }

  private async bindOnce(computerId: string): Promise<HarnessCatalog> {
    if (!this.link.isLive) await this.connectAgain()
    let hasAsked = false
    /** The user may have chosen another computer meanwhile. */
    const checkIsWanted = () => {
      if (this.preferredHostId !== computerId) throw passwordCancelled()
    }
    try {
      const answer = await bindWithProof({
        computerId,
        phoneId: this.link.auth?.deviceId ?? '',
        ask: (payload) => {
          checkIsWanted()
          this.patchesWhileBinding = []
          const options = { timeLimitMs: HOST_BIND_TIMEOUT_MS, isForRelay: true }
          return this.link.request('host.bind', payload, options)
        },
        askPassword: (notice) => {
          hasAsked = true
          return this.askPassword({
            hostDeviceId: computerId,
            hostName: this.hostName(computerId),
            notice,
          })
        },
      })
      if (this.preferredHostId !== computerId) this.receiveLateBinding({ deviceId: computerId })
      checkIsWanted()
      return this.takeBinding(answer.payload, computerId)
    } finally {
      this.patchesWhileBinding = null
      if (hasAsked) this.events.onPasswordSettled(computerId)
    }
  }

  private async askPassword(prompt: HarnessPasswordPrompt): Promise<string> {
    const { hostDeviceId } = prompt
    if (!this.promptPassword || this.declinedComputers.has(hostDeviceId)) {
      const code = 'password_required'
      throw new HarnessRequestError(harnessAccessErrorText(code, null) ?? '', code)
    }
    const password = await this.promptPassword(prompt)
    if (password !== null) return password
    this.declinedComputers.add(hostDeviceId)
    throw passwordCancelled()
  }

  private takeBinding(payload: unknown, computerId: string): HarnessCatalog {
    const answer = isRecord(payload) ? payload : {}
    const deviceId = asText(answer.deviceId) || computerId
    const told = catalogIn(answer, deviceId)
    if (!told) throw new Error(LINK_TEXTS.notCompleted)
    this.boundDeviceId = deviceId
    this.failedBinds = 0
    this.announcedOffline.delete(computerId)
    const taken = this.takeCatalog(this.laterPatches(told).reduce(applyCatalogPatch, told))
    const isOther = computerId !== this.subscribedHostId
    this.subscribedHostId = computerId
    this.link.repeatLost(deviceId)
    this.events.onBound(isOther)
    return taken
  }

  private laterPatches({ hostDeviceId, catalogEpoch }: HarnessCatalog): CatalogPatch[] {
    // Until the relay has gone over to another computer, they are of the one before.
    if (this.catalog && this.catalog.hostDeviceId !== hostDeviceId) return []
    const patches = this.patchesWhileBinding ?? []
    return patches.filter((patch) => (patch.catalogEpoch ?? 0) > catalogEpoch)
  }

  private loseComputer(computerId: string, name = this.hostName(computerId)): void {
    if (this.boundDeviceId === computerId) this.boundDeviceId = null
    if (this.catalog?.hostDeviceId === computerId) this.catalog = null
    if (this.announcedOffline.has(computerId)) return
    this.announcedOffline.add(computerId)
    this.events.onOffline(computerId, name)
  }

  private hostName(computerId: string): string {
    const computer = this.hosts.find(({ deviceId }) => deviceId === computerId)
    return computer?.deviceName ?? this.attachedHostName ?? LINK_TEXTS.unnamedComputer
  }
}

function catalogIn({ catalog }: JsonObject, deviceId: string): HarnessCatalog | undefined {
  const told = isRecord(catalog) ? catalog : {}
  return readCatalog({ ...told, hostDeviceId: asText(told.hostDeviceId) || deviceId })
}

const passwordCancelled = () =>
  new HarnessRequestError(LINK_TEXTS.passwordCancelled, 'password_cancelled')
