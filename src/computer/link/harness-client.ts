import type { HarnessFrame } from '@/api/harness-frames'
import { harnessBackoffMs, makeHarnessFrame } from '@/api/harness-frames'
import type { CloudAuth } from '@/api/http/client-headers'
import { asText, isRecord, type JsonObject } from '@/foundation/values/json-values'
import { applyCatalogPatch } from './catalog-changes'
import {
  expectWorkspaceFile,
  HarnessRequestError,
  harnessAccessErrorText,
  isRefusal,
  isUnsupportedFrameError,
  LINK_TEXTS,
  normalizeHarnessError,
} from './harness-errors'
import { HarnessLink, type HarnessLinkOptions } from './harness-link'
import type {
  HarnessCatalog,
  HarnessHost,
  HarnessPasswordPrompt,
  HarnessPermissionPrompt,
  HarnessPromptAnswer,
  HarnessSessionView,
  HarnessSubmitInput,
  HarnessSubmitResult,
  HarnessTurnEvent,
  HarnessWorkspaceFile,
  LinkStatus,
} from './harness-records'
import {
  readCatalog,
  readCatalogPatch,
  readHosts,
  readPermission,
  readSessionView,
  readTurnEvent,
} from './host-answers'
import { bindWithProof } from './host-binding'
import type { RequestOptions } from './pending-requests'
import { QueuedTurns } from './queued-turns'

const HOST_BIND_TIMEOUT_MS = 22_000
const HARNESS_READ_TIMEOUT_MS = 45_000

export interface HarnessClientOptions extends HarnessLinkOptions {
  /** Resolves to null when the user gives up. */
  promptPassword?: (prompt: HarnessPasswordPrompt) => Promise<string | null>
}

interface HarnessEvents {
  status: [LinkStatus]
  /** The computers that are there. */
  presence: [HarnessHost[]]
  catalog: [HarnessCatalog]
  /** A failure that belongs to no request. */
  error: [text: string, code?: string]
  hostOffline: [deviceId: string, deviceName: string]
  /** A bind that asked for the password has ended, well or not. */
  passwordSettled: [hostId: string]
  session: [HarnessSessionView]
  turn: [HarnessTurnEvent]
  permission: [HarnessPermissionPrompt]
  submit: [HarnessSubmitResult, HarnessSubmitInput]
  /** A turn that had been queued. */
  refused: [HarnessRequestError, intentId: string]
}

export type HarnessListener = {
  [Event in keyof HarnessEvents]?: (...told: HarnessEvents[Event]) => void
}

interface BoundOptions extends RequestOptions {
  /** Only this computer may get it; the user may have gone to another one. */
  hostId?: string
  /** The app asks by itself: no reason to trouble the user with a password sheet. */
  isUnasked?: boolean
}

/** The phone's end of the link to the agent host on the user's computer. */
export class HarnessClient {
  private readonly link: HarnessLink
  private readonly queue: QueuedTurns
  private readonly listeners = new Set<HarnessListener>()
  private hosts: HarnessHost[] = []
  private boundDeviceId: string | null = null
  private preferredHostId: string | null = null
  private catalog: HarnessCatalog | null = null
  private attachedHostName: string | null = null
  private readonly announcedOffline = new Set<string>()
  private readonly bindInflight = new Map<string, Promise<HarnessCatalog>>()
  /** Whose password the user did not want to give. */
  private readonly declinedHosts = new Set<string>()
  /** The sessions that the user has open, on the subscribed host. */
  private readonly openSessions = new Set<string>()
  private subscribedHostId: string | null = null
  private rebindTimer: ReturnType<typeof setTimeout> | undefined
  private failedBinds = 0

  constructor(private readonly options: HarnessClientOptions = {}) {
    this.link = new HarnessLink(options, {
      onStatus: (status) => this.deliver('status', status),
      onError: (text, code) => this.deliver('error', text, code),
      onFrame: (frame) => this.receive(frame),
      onSocketLost: () => {
        this.boundDeviceId = null
      },
    })
    this.queue = new QueuedTurns({
      getCatalog: this.getCatalog,
      canSubmit: () => this.link.isLive && this.boundDeviceId === this.catalog?.hostDeviceId,
      submit: (input, hostId) => this.submit(input, hostId),
      onRefused: (error, intentId) => this.deliver('refused', error, intentId),
    })
  }

  subscribe(listener: HarnessListener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  readonly getHosts = (): HarnessHost[] => this.hosts.filter(({ online }) => online)
  readonly getCatalog = (): HarnessCatalog | null => this.catalog
  readonly getBoundDeviceId = (): string | null => this.boundDeviceId
  readonly getPreferredHostId = (): string | null => this.preferredHostId
  readonly isLive = (): boolean => this.link.isLive

  connect(auth: CloudAuth): Promise<void> {
    return this.link.connect(auth)
  }

  /** Until the next `connect`. What the user had open is opened again then. */
  disconnect(): void {
    this.catalog = null
    this.failedBinds = 0
    clearTimeout(this.rebindTimer)
    this.link.disconnect()
  }

  /** Binds the computer that the user chose. */
  bind(hostId: string): Promise<HarnessCatalog> {
    this.declinedHosts.delete(hostId)
    return this.bindPreferred(hostId)
  }

  /** Tries a computer that had gone offline. */
  async recheck(hostId: string): Promise<HarnessCatalog> {
    this.announcedOffline.delete(hostId)
    this.preferredHostId = hostId
    await this.connectAgain()
    return this.bind(hostId)
  }

  async openSession(sessionId: string): Promise<HarnessSessionView> {
    const view = readSessionView(await this.ask('session.open', { sessionId }))
    this.openSessions.add(sessionId)
    return view
  }

  async createSession(options: { modelId?: string } = {}): Promise<HarnessSessionView> {
    const created = await this.ask<HarnessSessionView>('session.create', options).catch((error) => {
      if (!isUnsupportedFrameError(error)) throw normalizeHarnessError(error)
      // Older hosts create one by opening it.
      const asked = { sessionId: 'new', create: true, ...options }
      return this.ask<HarnessSessionView>('session.open', asked)
    })
    const { id } = created.session ?? {}
    return id
      ? this.openSession(id).catch(() => readSessionView(created))
      : readSessionView(created)
  }

  closeSession(sessionId: string): void {
    if (!sessionId) return
    this.openSessions.delete(sessionId)
    if (this.link.isLive) this.link.send(makeHarnessFrame('session.close', { sessionId }))
  }

  async setChatPrefs(prefs: {
    sessionId: string
    showProcess?: boolean
    responseMode?: string
  }): Promise<HarnessSessionView> {
    return readSessionView(await this.ask('session.setChatPrefs', prefs))
  }

  /** Fails while another computer is bound than the one that has the session. */
  async submit(input: HarnessSubmitInput, hostId: string): Promise<HarnessSubmitResult> {
    const turn = { ...input, intentId: input.intentId ?? crypto.randomUUID() }
    const { catalog } = this
    const told =
      this.queue.postpone(turn) ??
      (await this.ask<HarnessSubmitResult>('turn.submit', turn, { hostId }))
    const result = { ...told, intentId: told.intentId ?? turn.intentId }
    this.queue.note(input, result, hostId)
    this.deliver('submit', result, input)
    // Its turn may have come while the answer was on its way.
    if (this.catalog !== catalog) this.queue.retry()
    return result
  }

  /** Submits a turn once that computer is bound. */
  queueIntent(input: HarnessSubmitInput & { intentId: string }, hostId: string): void {
    const { intentId, sessionId, expectedRevision: revision } = input
    this.queue.note(input, { status: 'pending', intentId, sessionId, revision }, hostId)
    this.queue.retry()
  }

  dropIntent(intentId: string): void {
    this.queue.drop(intentId)
  }

  /** Gives whether the host may have it by now. */
  holdIntent(intentId: string, held: boolean): boolean {
    return this.queue.hold(intentId, held)
  }

  async cancel(sessionId: string, turnId: string): Promise<void> {
    await this.ask('turn.cancel', { sessionId, turnId })
  }

  async respondPrompt(answer: HarnessPromptAnswer): Promise<void> {
    await this.ask('prompt.respond', answer)
  }

  async readWorkspaceFile(
    sessionId: string,
    path: string,
    signal?: AbortSignal,
  ): Promise<HarnessWorkspaceFile> {
    const options = { timeLimitMs: HARNESS_READ_TIMEOUT_MS, signal }
    return expectWorkspaceFile(await this.ask('workspace.read', { sessionId, path }, options))
  }

  async readGroupIcon(
    groupId: string,
    signal?: AbortSignal,
  ): Promise<{ groupId: string; mimeType: string; content: string; rev?: unknown }> {
    const options = { timeLimitMs: HARNESS_READ_TIMEOUT_MS, signal, isUnasked: true }
    const icon = await this.ask<unknown>('group.icon.read', { groupId }, options)
    const told = isRecord(icon) ? icon : {}
    const [mimeType, content] = [asText(told.mimeType), asText(told.content)]
    if (!mimeType || !content) throw new Error(LINK_TEXTS.noGroupIcon)
    const { rev } = told
    return {
      groupId: asText(told.groupId) ?? groupId,
      mimeType,
      content,
      ...(rev !== undefined && { rev }),
    }
  }

  private deliver<Event extends keyof HarnessEvents>(
    event: Event,
    ...told: HarnessEvents[Event]
  ): void {
    for (const listener of [...this.listeners]) listener[event]?.(...told)
  }

  private async connectAgain(): Promise<void> {
    const { auth, isLive } = this.link
    if (!auth) throw new Error(LINK_TEXTS.connectFirst)
    if (!isLive) await this.link.connect(auth)
  }

  /** Sends a request to the bound computer, which may have to be bound first. */
  private async ask<Answer>(
    type: string,
    payload: unknown,
    { isUnasked = false, hostId, ...options }: BoundOptions = {},
  ): Promise<Answer> {
    const request = async () => {
      await this.ensureBound(isUnasked)
      if (hostId && hostId !== this.boundDeviceId) {
        throw normalizeHarnessError(new Error('host_offline'))
      }
      return this.link.request(type, payload, options)
    }
    const answer = await request().catch((error) => {
      if (!(error instanceof HarnessRequestError) || error.code !== 'not_bound') throw error
      this.boundDeviceId = null
      return request()
    })
    return answer.payload as Answer
  }

  private async ensureBound(isUnasked: boolean): Promise<void> {
    if (!this.link.auth) throw new Error(LINK_TEXTS.chooseHost)
    if (!this.link.isLive) {
      this.boundDeviceId = null
      await this.link.connect(this.link.auth)
    }
    // While another computer is being bound, nobody knows which of the two would get it.
    const binding = this.bindInflight.get(this.preferredHostId ?? '')
    if (this.boundDeviceId) await binding?.catch(() => undefined)
    if (this.boundDeviceId) return
    const [only, ...others] = this.hosts
    const hostId = this.preferredHostId ?? (others.length === 0 ? only?.deviceId : undefined)
    if (!hostId) throw new Error(LINK_TEXTS.chooseHost)
    await (isUnasked ? this.bindPreferred(hostId) : this.bind(hostId))
  }

  private bindPreferred(hostId: string): Promise<HarnessCatalog> {
    this.preferredHostId = hostId
    const inFlight = this.bindInflight.get(hostId)
    if (inFlight) return inFlight
    const bound = this.bindOnce(hostId).finally(() => this.bindInflight.delete(hostId))
    this.bindInflight.set(hostId, bound)
    bound.catch((error) => this.afterFailedBind(hostId, error))
    return bound
  }

  private afterFailedBind(hostId: string, error: unknown): void {
    const isOpenQuestion = error instanceof HarnessRequestError && !isRefusal(error)
    const before = this.subscribedHostId
    if (before && before !== hostId && this.preferredHostId === hostId) {
      // The user still has the one before them.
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

  private async bindOnce(hostId: string): Promise<HarnessCatalog> {
    if (!this.link.isLive) await this.connectAgain()
    let hasAsked = false
    /** The user may have chosen another computer meanwhile. */
    const checkIsWanted = () => {
      if (this.preferredHostId !== hostId) throw passwordCancelled()
    }
    try {
      const answer = await bindWithProof({
        hostId,
        phoneId: this.link.auth?.deviceId ?? '',
        ask: (payload) => {
          checkIsWanted()
          const options = { timeLimitMs: HOST_BIND_TIMEOUT_MS, isBoundToSocket: true }
          return this.link.request('host.bind', payload, options)
        },
        askPassword: (notice) => {
          hasAsked = true
          return this.askPassword({ hostDeviceId: hostId, hostName: this.hostName(hostId), notice })
        },
      })
      checkIsWanted()
      return this.takeBinding(answer.payload, hostId)
    } finally {
      if (hasAsked) this.deliver('passwordSettled', hostId)
    }
  }

  private async askPassword(prompt: HarnessPasswordPrompt): Promise<string> {
    const { promptPassword } = this.options
    const { hostDeviceId } = prompt
    if (!promptPassword || this.declinedHosts.has(hostDeviceId)) {
      const code = 'password_required'
      throw new HarnessRequestError(harnessAccessErrorText(code, null) ?? '', code)
    }
    const password = await promptPassword(prompt)
    if (password !== null) return password
    this.declinedHosts.add(hostDeviceId)
    throw passwordCancelled()
  }

  private takeBinding(payload: unknown, hostId: string): HarnessCatalog {
    const told = isRecord(payload) ? payload : {}
    const deviceId = asText(told.deviceId) ?? hostId
    const catalog = (isRecord(told.catalog) ? told.catalog : {}) as unknown as HarnessCatalog
    this.boundDeviceId = deviceId
    this.failedBinds = 0
    this.announcedOffline.delete(hostId)
    const taken = this.takeCatalog({ ...catalog, hostDeviceId: catalog.hostDeviceId ?? deviceId })
    this.openAgain(hostId)
    return taken
  }

  private takeCatalog(catalog: HarnessCatalog): HarnessCatalog {
    const taken = readCatalog(catalog)
    this.catalog = taken
    const host = this.hosts.find(({ deviceId }) => deviceId === taken.hostDeviceId)
    if (host) this.attachedHostName = host.deviceName
    this.deliver('catalog', taken)
    this.queue.retry()
    return taken
  }

  /** After a loss, what happened in the open sessions meanwhile is still to be learned. */
  private openAgain(hostId: string): void {
    if (hostId !== this.subscribedHostId) this.openSessions.clear()
    this.subscribedHostId = hostId
    for (const sessionId of this.openSessions) {
      this.openSession(sessionId).then(
        (view) => this.openSessions.has(sessionId) && this.deliver('session', view),
        () => undefined,
      )
    }
  }

  private receive({ type, payload }: HarnessFrame): void {
    if (!isRecord(payload)) return
    switch (type) {
      case 'presence.snapshot':
        this.receiveHosts(readHosts(payload.hosts))
        break
      case 'presence.update':
        this.receiveHost(payload)
        break
      case 'host_access_changed':
        if ((asText(payload.deviceId) ?? this.boundDeviceId) !== this.boundDeviceId) break
        this.boundDeviceId = null
        this.rebindPreferred()
        break
      case 'catalog.snapshot': {
        const catalog = (payload.catalog ?? payload) as HarnessCatalog
        if (catalog.hostDeviceId) this.takeCatalog(catalog)
        break
      }
      case 'catalog.patch': {
        const patch = readCatalogPatch(payload)
        if (this.catalog && patch) this.takeCatalog(applyCatalogPatch(this.catalog, patch))
        break
      }
      case 'session.snapshot':
        if (isRecord(payload.session)) this.deliver('session', readSessionView(payload))
        break
      case 'turn.event': {
        const told = readTurnEvent(payload)
        if (!told) break
        this.deliver('turn', told)
        if (told.event.type === 'done' || told.event.type === 'error') this.queue.retry()
        break
      }
      case 'prompt.permission': {
        const request = readPermission(payload.request)
        const [sessionId = '', turnId = ''] = [asText(payload.sessionId), asText(payload.turnId)]
        if (request) this.deliver('permission', { sessionId, turnId, request })
      }
    }
  }

  private receiveHosts(hosts: HarnessHost[]): void {
    this.hosts = hosts
    this.deliver('presence', this.getHosts())
    const { preferredHostId } = this
    const isThere = this.getHosts().some(({ deviceId }) => deviceId === preferredHostId)
    if (preferredHostId && !isThere && this.attachedHostName) this.loseHost(preferredHostId)
    this.rebindPreferred()
  }

  private receiveHost({ online, ...update }: JsonObject): void {
    const deviceId = asText(update.deviceId)
    const [host] = readHosts([update.host])
    const others = (id?: string) => this.hosts.filter((known) => known.deviceId !== id)
    if (online === false && deviceId) {
      const watched = [this.boundDeviceId, this.preferredHostId, this.catalog?.hostDeviceId]
      const isWatched = watched.includes(deviceId)
      const name = this.hostName(deviceId)
      this.hosts = others(deviceId)
      if (isWatched) this.loseHost(deviceId, name)
    } else if (host) {
      this.hosts = [...others(host.deviceId), host]
      if (host.deviceId === this.preferredHostId) this.attachedHostName = host.deviceName
    }
    this.deliver('presence', this.getHosts())
    this.rebindPreferred()
  }

  /** Told once, until the computer is there again. */
  private loseHost(hostId: string, name = this.hostName(hostId)): void {
    if (this.boundDeviceId === hostId) this.boundDeviceId = null
    if (this.catalog?.hostDeviceId === hostId) this.catalog = null
    if (this.announcedOffline.has(hostId)) return
    this.announcedOffline.add(hostId)
    this.deliver('hostOffline', hostId, name)
  }

  private rebindPreferred(): void {
    const { link, boundDeviceId, preferredHostId } = this
    const isKnown = this.hosts.some(({ deviceId }) => deviceId === preferredHostId)
    if (link.isClosed || !link.isLive || boundDeviceId || !preferredHostId || !isKnown) return
    this.bindPreferred(preferredHostId).catch(() => undefined)
  }

  private hostName(hostId: string): string {
    const host = this.hosts.find(({ deviceId }) => deviceId === hostId)
    return host?.deviceName ?? this.attachedHostName ?? LINK_TEXTS.unnamedHost
  }
}

const passwordCancelled = () =>
  new HarnessRequestError(LINK_TEXTS.passwordCancelled, 'password_cancelled')
