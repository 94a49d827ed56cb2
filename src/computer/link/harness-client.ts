/*
 * Joins the link, the bound computer and the queue of waiting turns, and tells subscribers what
 * happens. Requests go through the bound computer, and their answers are checked by the readers
 * before a caller sees them. Frames that come unasked enter at receive, which hands them to the
 * bound computer or straight to the listeners. A new catalog, the end of a reply and a newly
 * queued turn each make the queue try again. The set of open sessions outlives a lost connection,
 * so a later bind can open them again.
 */
import { type HarnessFrame, makeHarnessFrame } from '@/api/harness-frames'
import type { CloudAuth } from '@/api/http/client-headers'
import { asText, isRecord } from '@/foundation/values/json-values'
import { listOf } from '@/foundation/values/record-reader'
import { BoundComputer } from './bound-computer'
import {
  expectSessionView,
  expectSubmitResult,
  readCatalog,
  readCatalogPatch,
  readComputer,
  readPermission,
  readSessionView,
  readSubmitResult,
  readTurnEvent,
} from './harness-answers'
import {
  expectWorkspaceFile,
  type HarnessRequestError,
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
import { QueuedTurns } from './queued-turns'

/**
 * Shared by the reads of workspace files and group icons: 45 seconds.
 */
const HARNESS_READ_TIMEOUT_MS = 45_000

export interface HarnessClientOptions extends HarnessLinkOptions {
  /** Resolves to null when the user gives up. */
  promptPassword?: (prompt: HarnessPasswordPrompt) => Promise<string | null>
}

/**
 * Maps each event to the arguments its listeners get. HarnessListener and deliver are both typed
 * from it, so a new event needs to be declared only here.
 */
interface HarnessEvents {
  status: [LinkStatus]
  /** The computers that are there. */
  presence: [HarnessHost[]]
  catalog: [HarnessCatalog]
  /** A failure that belongs to no request. */
  error: [text: string, code?: string]
  hostOffline: [deviceId: string, deviceName: string]
  /** A bind that asked for the password has ended, well or not. */
  passwordSettled: [computerId: string]
  session: [HarnessSessionView]
  turn: [HarnessTurnEvent]
  permission: [HarnessPermissionPrompt]
  submit: [HarnessSubmitResult, HarnessSubmitInput]
  /** A turn whose answer nobody waited for any more. */
  takenLate: [HarnessSubmitResult]
  /** The computer doesn't take a turn. */
  refused: [HarnessRequestError, intentId: string]
}

/**
 * Each handler is optional, so a listener names just the events it cares about.
 */
export type HarnessListener = {
  [Event in keyof HarnessEvents]?: (...told: HarnessEvents[Event]) => void
}

/** The phone's end of the link to the harness on the user's computer. */
export class HarnessClient {
  private readonly link: HarnessLink
  private readonly computer: BoundComputer
  private readonly queue: QueuedTurns
  private readonly listeners = new Set<HarnessListener>()
  /** Those that the user has open, on the computer that was bound last. */
  private readonly openSessions = new Set<string>()

  /**
   * The three parts refer to each other through callbacks. The callbacks look up this.computer and
   * this.queue when they run, so the link can be built first although the others don't exist yet,
   * but none of them may run before the constructor is done.
   */
  constructor(options: HarnessClientOptions = {}) {
    this.link = new HarnessLink(options, {
      onStatus: (status) => this.deliver('status', status),
      onError: (text, code) => this.deliver('error', text, code),
      onFrame: (frame) => this.receive(frame),
      onSocketLost: () => this.computer.loseSocket(),
    })
    this.computer = new BoundComputer(
      this.link,
      {
        onPresence: (hosts) => this.deliver('presence', hosts),
        onCatalog: (catalog) => {
          this.deliver('catalog', catalog)
          // Listeners have the new catalog before a waiting turn can go out because of it.
          this.queue.maybeRetry()
        },
        onOffline: (computerId, name) => this.deliver('hostOffline', computerId, name),
        onBound: (isOther) => {
          // Sessions belong to one computer. They are cleared before resubscribing, or their ids
          // would be asked of a computer that doesn't have them.
          if (isOther) this.openSessions.clear()
          this.resubscribe()
        },
        onPasswordSettled: (computerId) => this.deliver('passwordSettled', computerId),
      },
      options.promptPassword,
    )
    this.queue = new QueuedTurns({
      getCatalog: this.getCatalog,
      // A live link isn't enough: the catalog must be that of the bound computer, or the queue
      // would judge by another one's state. With nothing bound and no catalog, null is compared
      // with undefined, which is false as well.
      canSubmit: () =>
        this.link.isLive && this.getBoundDeviceId() === this.getCatalog()?.hostDeviceId,
      submit: (input, computerId) => this.submitNow(input, computerId),
    })
  }

  /**
   * Returns the function that ends the subscription. Listeners are held in a set, so subscribing
   * the same object twice still tells it once.
   */
  subscribe(listener: HarnessListener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /**
   * Arrow fields keep their this, so they can be handed over as plain functions, as the
   * constructor does with getCatalog.
   */
  readonly getHosts = (): HarnessHost[] => this.computer.online
  readonly getCatalog = (): HarnessCatalog | null => this.computer.catalog
  readonly getBoundDeviceId = (): string | null => this.computer.boundDeviceId
  readonly getPreferredHostId = (): string | null => this.computer.preferredHostId
  readonly isLive = (): boolean => this.link.isLive

  connect(auth: CloudAuth): Promise<void> {
    return this.link.connect(auth)
  }

  /** The network is back. */
  connectNow(): Promise<void> {
    return this.link.connectNow()
  }

  checkLine(): void {
    this.link.checkLine()
  }

  /** Until the next `connect`. What the user had open is opened again then. */
  disconnect(): void {
    // The open sessions are left alone here, since onBound needs them to open them again.
    this.computer.rest()
    this.link.disconnect()
  }

  /** Binds the computer that the user chose. */
  bind(computerId: string): Promise<HarnessCatalog> {
    return this.computer.bind(computerId)
  }

  /** Tries a computer that had gone offline. */
  recheck(computerId: string): Promise<HarnessCatalog> {
    return this.computer.recheck(computerId)
  }

  async openSession(sessionId: string): Promise<HarnessSessionView> {
    const view = expectSessionView(await this.computer.boundRequest('session.open', { sessionId }))
    // Noted only after a readable view has come, so a session that failed to open isn't asked for
    // again at the next bind.
    this.openSessions.add(sessionId)
    return view
  }

  /**
   * Creates a session and then opens it like any other, so that it is among those opened again
   * after a loss.
   */
  async createSession(options: { modelId?: string } = {}): Promise<HarnessSessionView> {
    const create = async (type: string, payload: object) =>
      expectSessionView(await this.computer.boundRequest(type, payload, { isOnce: true }))
    const created = await create('session.create', options).catch((error) => {
      // Only an unsupported frame leads to the older way. After another failure a second attempt
      // could create a second session.
      if (!isUnsupportedFrameError(error)) throw normalizeHarnessError(error)
      // An older harness creates one by opening it.
      return create('session.open', { sessionId: 'new', create: true, ...options })
    })
    // The session exists by now, so a failure to open it must not look like a failure to create
    // it. The caller gets the view from the creation instead.
    return this.openSession(created.session.id).catch(() => created)
  }

  closeSession(sessionId: string): void {
    if (!sessionId) return
    // Forgotten even while the link is down, so the next bind doesn't open it again. The frame is
    // sent only on a live link, and no answer is awaited.
    this.openSessions.delete(sessionId)
    if (this.link.isLive) this.link.send(makeHarnessFrame('session.close', { sessionId }))
  }

  async setChatPrefs(prefs: {
    sessionId: string
    showProcess?: boolean
    responseMode?: string
  }): Promise<HarnessSessionView> {
    return expectSessionView(await this.computer.boundRequest('session.setChatPrefs', prefs))
  }

  /**
   * A message stands in line behind those of its session that wait already. Another beginning or end
   * of a reply doesn't: the user means the messages as they are now. Fails while another computer is
   * bound than the one that has the session.
   */
  async submit(input: HarnessSubmitInput, computerId: string): Promise<HarnessSubmitResult> {
    // A caller that brings its own intentId keeps it, and can use it to drop or hold the turn
    // later. Otherwise a new one is made here, before queue and computer see the turn.
    const turn = { ...input, intentId: input.intentId ?? crypto.randomUUID() }
    const isMessage = !input.rewindFromMessageId && !input.continueAssistantMessageId
    // False for a rewind or a continuation, so those skip the line and are sent at once.
    const before = isMessage && this.queue.lastBefore(turn, computerId)
    if (!before) return this.submitNow(turn, computerId)
    const { intentId, sessionId, expectedRevision: revision } = turn
    const { reason } = before
    // Nothing has been sent yet. The pending result repeats the reason of the turn ahead, so a
    // message behind one that waits for session_busy shows session_busy too.
    const result = { status: 'pending', intentId, sessionId, revision, reason } as const
    this.queue.remember(turn, result, computerId)
    this.deliver('submit', result, turn)
    return result
  }

  private async submitNow(
    turn: HarnessSubmitInput & { intentId: string },
    computerId: string,
  ): Promise<HarnessSubmitResult> {
    // Kept to compare after the answer: another catalog object then means that news arrived while
    // the request was under way.
    const { catalog } = this.computer
    const options = { computerId, intentId: turn.intentId }
    const result = await this.computer
      .boundRequest('turn.submit', turn, options)
      .then((answer) => expectSubmitResult(answer, turn))
      .catch((error) => {
        // Listeners learn of a refusal here, and the error is still thrown on to whoever waits for
        // this turn.
        if (isRefusal(error)) this.deliver('refused', error, turn.intentId)
        throw error
      })
    // The queue knows the outcome before listeners hear of it, so one that drops or holds the turn
    // at once finds it there.
    this.queue.remember(turn, result, computerId)
    this.deliver('submit', result, turn)
    // Its turn may have come while the answer was on its way.
    if (this.computer.catalog !== catalog) this.queue.maybeRetry()
    return result
  }

  /** Submits a turn once that computer is bound. */
  queueIntent(input: HarnessSubmitInput & { intentId: string }, computerId: string): void {
    const { intentId, sessionId, expectedRevision: revision } = input
    this.queue.remember(input, { status: 'pending', intentId, sessionId, revision }, computerId)
    // The turn may be ready to go already, so it doesn't wait for the next catalog or the end of a
    // reply.
    this.queue.maybeRetry()
  }

  /**
   * Takes the turn out of the queue and gives up its request under the same intentId that
   * submitNow passed along with it.
   */
  dropIntent(intentId: string): void {
    this.queue.drop(intentId)
    this.link.giveUp(intentId)
  }

  /** Gives whether the harness may have it by now. */
  holdIntent(intentId: string, held: boolean): boolean {
    // Read before the link gives up the request, so the result tells how things stood when the
    // hold was asked for. Releasing a turn leaves the link alone.
    const isUnderWay = this.queue.hold(intentId, held)
    if (held) this.link.giveUp(intentId)
    return isUnderWay
  }

  /** Ends one reply; by the id of the session, whichever runs when it arrives. */
  async cancel(sessionId: string, turnId: string): Promise<void> {
    // The id of a session names no particular reply, so the same cancel arriving twice could end a
    // later one too. That form alone is marked isOnce.
    await this.computer.boundRequest(
      'turn.cancel',
      { sessionId, turnId },
      { isOnce: turnId === sessionId },
    )
  }

  async respondPrompt(answer: HarnessPromptAnswer): Promise<void> {
    await this.computer.boundRequest('prompt.respond', answer)
  }

  async readWorkspaceFile(
    sessionId: string,
    path: string,
    signal?: AbortSignal,
  ): Promise<HarnessWorkspaceFile> {
    const options = { timeLimitMs: HARNESS_READ_TIMEOUT_MS, signal }
    return expectWorkspaceFile(
      await this.computer.boundRequest('workspace.read', { sessionId, path }, options),
    )
  }

  async readGroupIcon(
    groupId: string,
    signal?: AbortSignal,
  ): Promise<{ groupId: string; mimeType: string; content: string; rev?: unknown }> {
    // Carries the same limit as a file read, and isUnasked besides, which readWorkspaceFile
    // doesn't set.
    const options = { timeLimitMs: HARNESS_READ_TIMEOUT_MS, signal, isUnasked: true }
    const icon = await this.computer.boundRequest<unknown>('group.icon.read', { groupId }, options)
    const told = isRecord(icon) ? icon : {}
    const [mimeType, content] = [asText(told.mimeType), asText(told.content)]
    // An icon needs both its type and its content. With either one missing or empty there is
    // nothing to show, so the read fails.
    if (!mimeType || !content) throw new Error(LINK_TEXTS.noGroupIcon)
    // Passed on as it came, without a check, hence unknown in the result. Only undefined is left
    // out, so a revision of 0 survives.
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
    // Goes over a copy, because a handler may subscribe or unsubscribe while it runs, and a set
    // would visit listeners added meanwhile. Handlers run one after another before deliver
    // returns.
    for (const listener of [...this.listeners]) listener[event]?.(...told)
  }

  /** After a loss, what happened in the open sessions meanwhile is still to be learned. */
  private resubscribe(): void {
    for (const sessionId of this.openSessions) {
      // Sessions are asked for side by side, and one that fails is passed over in silence, so it
      // doesn't hold up the others. The views reach listeners as session events, as there is no
      // caller to return them to.
      this.openSession(sessionId).then(
        (view) => this.openSessions.has(sessionId) && this.deliver('session', view),
        () => undefined,
      )
    }
  }

  /**
   * Sorts frames by type. Whatever its reader can't make sense of is dropped without an error, so
   * one odd frame doesn't stop those after it.
   */
  private receive({ type, payload }: HarnessFrame): void {
    if (!isRecord(payload)) return
    switch (type) {
      case 'presence.snapshot':
        // A snapshot replaces nothing here itself. A list that can't be read is passed on as
        // empty.
        this.computer.receiveComputers(listOf(readComputer)(payload.hosts) ?? [])
        break
      case 'presence.update':
        this.computer.receiveComputer(payload)
        break
      case 'host_access_changed':
        this.computer.receiveAccessChange(payload)
        break
      case 'host.bind.result':
        this.computer.receiveLateBinding(payload)
        break
      case 'catalog.snapshot': {
        // The catalog may be wrapped in a field or be the payload itself.
        const catalog = readCatalog(payload.catalog ?? payload)
        if (catalog) this.computer.takeCatalog(catalog)
        break
      }
      case 'catalog.patch': {
        const patch = readCatalogPatch(payload)
        if (patch) this.computer.takePatch(patch)
        break
      }
      case 'session.snapshot': {
        const view = readSessionView(payload)
        if (view) this.deliver('session', view)
        break
      }
      case 'turn.event': {
        const told = readTurnEvent(payload)
        if (!told) break
        this.deliver('turn', told)
        // Both endings count, as a failed reply ends as well. Listeners get the event first, so
        // they see one reply end before the next turn is tried.
        if (told.event.type === 'done' || told.event.type === 'error') this.queue.maybeRetry()
        break
      }
      case 'prompt.permission': {
        const request = readPermission(payload.request)
        // A permission with unreadable ids is still shown, with empty text in their place. Only an
        // unreadable request is dropped.
        const [sessionId = '', turnId = ''] = [asText(payload.sessionId), asText(payload.turnId)]
        if (request) this.deliver('permission', { sessionId, turnId, request })
        break
      }
      // Any other frame is tried as the answer to a turn. No ids are filled in here, unlike in
      // expectSubmitResult, so the payload must name its session and intent itself.
      default: {
        const late = readSubmitResult(payload)
        // Only these two say that the computer took the turn. A late pending or conflict is
        // ignored.
        const isTaken = late?.status === 'accepted' || late?.status === 'inserted'
        if (isTaken) this.deliver('takenLate', late)
      }
    }
  }
}
